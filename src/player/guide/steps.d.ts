// What steps.ts still lacks: it comes with the level-up window.

/** Opens the level-up window; refuses at level 20, and says itself why it could not. */
export declare function openLevelUp(): Promise<void>;
