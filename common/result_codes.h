/* Result codes of functions in the manager and the engines, and of the exceptions that they throw. */
#ifndef COMMON_RESULT_CODES_H
#define COMMON_RESULT_CODES_H

enum {
  TAV_OK = 0,
  TAV_FAILED = 1,
  TAV_END_OF_DATA = 2,
  TAV_REFUSED = 3, /* access was denied, the call isn't allowed during a query, or an external library
                      rejected it */
  TAV_EXISTS = 4,
  TAV_NOT_FOUND = 5,
  TAV_NOT_POSSIBLE = 6, /* this engine doesn't support the operation */
  TAV_CHANGED = 7,      /* the infobase was changed during the call */
  TAV_PASS_PHRASE = 8,  /* the pass phrase is missing or wrong */
  TAV_FILE_LOST = 10,   /* the file was lost while the access to it was being changed */
  TAV_NOT_STARTED = 11,
  TAV_BEING_SAVED = 12, /* another computer is saving the infobase, and the program doesn't wait for it */
  TAV_IN_USE = 13       /* another user has unsaved changes to the item or its name, or exclusive access isn't
                           possible */
};

#endif
