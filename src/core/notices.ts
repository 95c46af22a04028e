// Whose work is in this suite, as the licences want it said.

/** The code's own licence. */
export const COPYRIGHT = "© the Kestrelon authors. All rights reserved.";

/** The attribution of the rules content; both printings are always named. */
export const RULES_NOTICES: readonly string[] = [
  'This work includes material taken from the System Reference Document 5.1 ("SRD 5.1") by Wizards of the Coast LLC and available at https://dnd.wizards.com/resources/systems-reference-document. The SRD 5.1 is licensed under the Creative Commons Attribution 4.0 International License available at https://creativecommons.org/licenses/by/4.0/legalcode.',
  'This work includes material from the System Reference Document 5.2.1 ("SRD 5.2.1") by Wizards of the Coast LLC, available at https://www.dndbeyond.com/srd. The SRD 5.2.1 is licensed under the Creative Commons Attribution 4.0 International License, available at https://creativecommons.org/licenses/by/4.0/legalcode.',
];

/** The typefaces that the pages load. */
export const TYPEFACE_NOTICE =
  "IBM Plex Sans and IBM Plex Mono, copyright IBM Corp., and Spectral, copyright The Spectral Project Authors, are licensed under the SIL Open Font License, Version 1.1.";
