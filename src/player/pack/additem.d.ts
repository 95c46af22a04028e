// Putting something into the Pack by hand.

/** Opens the search of the item list. */
export declare function openSearch(): void;

/** Opens the sheet for a thing that is in no list. */
export declare function customSheet(): void;
