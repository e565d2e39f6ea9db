/* The interface of a query component. This is a library that translates what users type into server text, the
   syntax that the engines read.

   The settings under "Software\Brixa\4\Brevio\QueryComponents" list the names of the components and their
   libraries. The installation stores them in the file settings/machine.txt, in which "_" stands for a blank.
   To select a component, a query begins with its name: "[CQC:My Component]oak". If a query contains an error,
   its translation ends with the element "[error,LENGTH:text]", which contains the message.

   A component must export Query_StartQuery and Query_EndQuery. All other functions are optional. Strings are
   encoded in Windows-1252 and end with a zero byte, which is included in sizes. If a buffer is too small, the
   result is QUERY_BUFFER_TOO_SMALL, and the buffer contains as much as fits. A handle must not be used by
   several threads at the same time. The suite's own libraries call components through query/conversion/. */
#ifndef QUERY_COMPONENT_H
#define QUERY_COMPONENT_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#define QUERY_EXPORT __attribute__((visibility("default")))

enum { QUERY_OK = 0, QUERY_FAILED = 1, QUERY_BUFFER_TOO_SMALL = 21 };

typedef struct tagQUERYCOMPONENT tagQUERYCOMPONENT;
typedef struct tagVLISTBOXITERATOR tagVLISTBOXITERATOR; /* declared in the controls library */

typedef struct tagQUERYPROPERTIESA {
  uint32_t size;
  char name[128];
  char description[128];
  char product[128];
  uint32_t version; /* 8 bits major, 8 bits minor, 16 bits build */
} tagQUERYPROPERTIESA;

/* A query that the user is typing. */
typedef struct tagQUERYSTRINGA {
  uint32_t size;
  char* text;
  uint32_t capacity;  /* size of `text` */
  uint32_t start;     /* position of the query in `text`, after any component prefix */
  uint32_t length;    /* length of the query */
  uint32_t caret;     /* position relative to `start` */
  uint32_t selection; /* length of the selected text, which begins at the caret */
} tagQUERYSTRINGA;

/* The lists from which a user can choose an entry while typing. */
enum {
  QUERYLIST_NONE = 0,
  QUERYLIST_OWN = 1, /* created by Query_CreateListIteratorA */
  QUERYLIST_WORDS = 2,
  QUERYLIST_FIELD_WORDS = 3,
  QUERYLIST_NOTE_WORDS = 4,
  QUERYLIST_POPUP_WORDS = 5,
  QUERYLIST_HIGHLIGHTER_WORDS = 6,
  QUERYLIST_LEVELS = 7,
  QUERYLIST_PARTITIONS = 8,
  QUERYLIST_FIELDS = 9,
  QUERYLIST_HIGHLIGHTERS = 10,
  QUERYLIST_GROUPS = 11,
  QUERYLIST_HEADINGS = 12, /* name: the level and the headings so far, each followed by a byte 1 */
  QUERYLIST_CHILDREN = 13, /* name: the headings so far, separated by a byte 1 */
  QUERYLIST_KEYWORDS = 14
};

typedef struct tagQUERYITERATORINFOA {
  char name[1024];     /* name of the element to which the list belongs */
  char mask[1024];     /* selects the entries of the list */
  char position[1024]; /* entry to which the list scrolls */
  int32_t kind;        /* one of the QUERYLIST_ constants */
} tagQUERYITERATORINFOA;

enum { QUERYMAP_MESSAGE = 0, QUERYMAP_TERM = 1, QUERYMAP_OPERATOR = 2 };
#define QUERYMAP_NOT_COUNTED 0xFFFFFFFFu

typedef struct tagQUERYMAPNODEA {
  char text[1024];
  uint32_t kind; /* one of the QUERYMAP_ constants */
  uint32_t hits;
  uint32_t childCount;
  struct tagQUERYMAPNODEA* firstChild;
  struct tagQUERYMAPNODEA* previous;
  struct tagQUERYMAPNODEA* next;
} tagQUERYMAPNODEA;

/* Returns the name and version of the component in the language of this locale. */
QUERY_EXPORT int32_t Query_GetPropertiesA(tagQUERYPROPERTIESA* properties, uint32_t locale);

/* Creates a handle with the keywords and messages of this locale. 0 means the user's locale. `error` may be
   null. */
QUERY_EXPORT int32_t Query_StartQuery(uint32_t locale, tagQUERYCOMPONENT** component, char* error,
                                      uint32_t size);
QUERY_EXPORT int32_t Query_EndQuery(tagQUERYCOMPONENT* component);
/* The option "[server,31]" means that the infobase has the older format. Its engine reads the text as the
   user typed it. */
QUERY_EXPORT int32_t Query_SetComponentOptionsA(tagQUERYCOMPONENT* component, const char* options);

/* Returns the list that is useful at the position of the caret. */
QUERY_EXPORT int32_t Query_GetIteratorInfoA(tagQUERYCOMPONENT* component, const tagQUERYSTRINGA* query,
                                            tagQUERYITERATORINFOA* info);
/* Creates a list of the kind QUERYLIST_OWN. Also returns the entry to which the list scrolls, and the label
   of the list. */
QUERY_EXPORT int32_t Query_CreateListIteratorA(tagQUERYCOMPONENT* component, const tagQUERYSTRINGA* query,
                                               tagVLISTBOXITERATOR** iterator, char* position,
                                               uint32_t positionSize, char* label, uint32_t labelSize);
QUERY_EXPORT int32_t Query_DestroyListIterator(tagQUERYCOMPONENT* component, tagVLISTBOXITERATOR* iterator);
/* Completes the text at the caret if the entry, which comes from the list of suggestions, begins with it. The
   added part is selected. If `force` is set, the entry is inserted regardless of what has been typed. The
   caller must set `text` and `capacity` in `out`. */
QUERY_EXPORT int32_t Query_TypeaheadA(tagQUERYCOMPONENT* component, const char* entry, int32_t force,
                                      const tagQUERYSTRINGA* in, tagQUERYSTRINGA* out);

/* Query_DecodeQueryA converts a query from its stored form, which is the same in every language, and
   Query_EncodeQueryA converts it to this form. The stored form can contain zero bytes, so its length is
   always passed, too. With the option "[client,31]", the stored form of version 3.1 is read. */
QUERY_EXPORT int32_t Query_DecodeQueryA(tagQUERYCOMPONENT* component, const char* stored, uint32_t length,
                                        const char* options, char* buffer, uint32_t size);
QUERY_EXPORT int32_t Query_EncodeQueryA(tagQUERYCOMPONENT* component, const char* query, char* buffer,
                                        uint32_t size, uint32_t* length);

/* Translates a typed query into server text. The options are "[selected]", "[server,31]" and, for questions
   in plain words, "[maxhits,N]".

   If the query contains an error, this function returns QUERY_FAILED. The buffer then contains the
   translation of everything before the error, followed by an element with the message. The engine can run
   this text without reporting an error, so callers must check the result of this function. */
QUERY_EXPORT int32_t Query_ClientToServerA(tagQUERYCOMPONENT* component, const char* query,
                                           const char* options, char* buffer, uint32_t size);
/* Returns the typed query from which a server text was created, or an empty string if the server text doesn't
   contain it. */
QUERY_EXPORT int32_t Query_ServerToClientA(tagQUERYCOMPONENT* component, const char* query, char* buffer,
                                           uint32_t size);

/* Returns a copy of the engine's query map, a tree with the parts of the query. In the copy, each
   part has a label for the user that includes the number of hits. */
QUERY_EXPORT int32_t Query_TranslateMapA(tagQUERYCOMPONENT* component, const char* query,
                                         const tagQUERYMAPNODEA* map, tagQUERYMAPNODEA** copy);
QUERY_EXPORT int32_t Query_FreeMapA(tagQUERYCOMPONENT* component, tagQUERYMAPNODEA* copy);

#ifdef __cplusplus
}

static_assert(sizeof(tagQUERYPROPERTIESA) == 392 && sizeof(tagQUERYITERATORINFOA) == 3076);
#endif

#endif
