/** How the note of a thing begins that an adventure gave: "From The Salt Stair". */
export const FOUND = "From ";
