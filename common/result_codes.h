/* What functions of the manager and of the engines answer, and the codes of their exceptions. */
#ifndef COMMON_RESULT_CODES_H
#define COMMON_RESULT_CODES_H

enum {
  TAV_OK = 0,
  TAV_FAILED = 1,
  TAV_END_OF_DATA = 2,
  TAV_REFUSED = 3, /* a missing privilege, or an outside library that said no */
  TAV_EXISTS = 4,
  TAV_NOT_FOUND = 5,
  TAV_NOT_POSSIBLE = 6, /* with this engine */
  TAV_CHANGED = 7,      /* the infobase changed under the call */
  TAV_PASS_PHRASE = 8,  /* a pass phrase is needed, or it is wrong */
  TAV_FILE_LOST = 10,   /* while its access was being changed */
  TAV_NOT_STARTED = 11,
  TAV_BEING_SAVED = 12, /* on another computer, and the program does not wait for it */
  TAV_IN_USE = 13 /* another user has the item or its name, unsaved, or the infobase that is needed alone */
};

#endif
