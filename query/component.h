/* What a query component exports: the library that turns what users type into the server syntax of the
   engines.

   Components are listed in the settings below "Software\Brixa\4\Brevio\QueryComponents", which the installed
   settings/machine.txt holds. The name there, with "_" for each blank, stands before a query for the
   component, as in "[CQC:My_Component]oak". Where a query has a mistake, its translation ends with the
   element "[error,LENGTH:text]", which holds the message.

   Any function but Query_StartQuery and Query_EndQuery may be missing. Texts are Windows-1252 and end with a
   zero byte, and a size counts that byte. A buffer that is too small gives QUERY_BUFFER_TOO_SMALL and holds
   what fits. One thread at a time uses a handle. The suite's own libraries call components through
   query/binding/. */
#ifndef QUERY_COMPONENT_H
#define QUERY_COMPONENT_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

#define QUERY_EXPORT __attribute__((visibility("default")))

enum { QUERY_OK = 0, QUERY_FAILED = 1, QUERY_BUFFER_TOO_SMALL = 21 };

typedef struct tagQUERYCOMPONENT tagQUERYCOMPONENT;
typedef struct tagVLISTBOXITERATOR tagVLISTBOXITERATOR; /* of the controls library */

typedef struct tagQUERYPROPERTIESA {
  uint32_t size;
  char name[128];
  char description[128];
  char product[128];
  uint32_t version; /* 8 bits major, 8 bits minor, 16 bits build */
} tagQUERYPROPERTIESA;

/* A query while it is typed. */
typedef struct tagQUERYSTRINGA {
  uint32_t size;
  char* text;
  uint32_t capacity;  /* of `text` */
  uint32_t start;     /* of the query in `text`, behind a component prefix */
  uint32_t length;    /* of the query */
  uint32_t caret;     /* from `start` */
  uint32_t selection; /* its length, from the caret on */
} tagQUERYSTRINGA;

/* The lists from which a user may choose. */
enum {
  QUERYLIST_NONE = 0,
  QUERYLIST_OWN = 1, /* Query_CreateListIteratorA makes it */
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
  QUERYLIST_HEADINGS = 12, /* name: a level, and a byte 1 behind it and behind each heading given so far */
  QUERYLIST_CHILDREN = 13, /* name: the headings given so far, with a byte 1 between two */
  QUERYLIST_KEYWORDS = 14
};

typedef struct tagQUERYITERATORINFOA {
  char name[1024];     /* of the element that the list belongs to */
  char mask[1024];     /* for the list's iterator */
  char position[1024]; /* the entry to scroll to */
  int32_t kind;        /* QUERYLIST_ */
} tagQUERYITERATORINFOA;

enum { QUERYMAP_MESSAGE = 0, QUERYMAP_TERM = 1, QUERYMAP_OPERATOR = 2 };
#define QUERYMAP_NOT_COUNTED 0xFFFFFFFFu

typedef struct tagQUERYMAPNODEA {
  char text[1024];
  uint32_t kind; /* QUERYMAP_ */
  uint32_t hits;
  uint32_t childCount;
  struct tagQUERYMAPNODEA* firstChild;
  struct tagQUERYMAPNODEA* previous;
  struct tagQUERYMAPNODEA* next;
} tagQUERYMAPNODEA;

/* Name and version of the component, in the language of a locale. */
QUERY_EXPORT int32_t Query_GetPropertiesA(tagQUERYPROPERTIESA* properties, uint32_t locale);

/* A handle with the keywords and messages of a locale; 0 is the user's. `error` may be null. */
QUERY_EXPORT int32_t Query_StartQuery(uint32_t locale, tagQUERYCOMPONENT** component, char* error,
                                      uint32_t size);
QUERY_EXPORT int32_t Query_EndQuery(tagQUERYCOMPONENT* component);
/* "[server,31]": the infobase is of the older format, whose engine reads the typed text itself. */
QUERY_EXPORT int32_t Query_SetComponentOptionsA(tagQUERYCOMPONENT* component, const char* options);

/* The list that suits the place of the caret. */
QUERY_EXPORT int32_t Query_GetIteratorInfoA(tagQUERYCOMPONENT* component, const tagQUERYSTRINGA* query,
                                            tagQUERYITERATORINFOA* info);
/* A list of the kind QUERYLIST_OWN, with the entry to scroll to and its label. */
QUERY_EXPORT int32_t Query_CreateListIteratorA(tagQUERYCOMPONENT* component, const tagQUERYSTRINGA* query,
                                               tagVLISTBOXITERATOR** iterator, char* position,
                                               uint32_t positionSize, char* label, uint32_t labelSize);
QUERY_EXPORT int32_t Query_DestroyListIterator(tagQUERYCOMPONENT* component, tagVLISTBOXITERATOR* iterator);
/* Completes what is typed at the caret to an entry of that list, and selects what it has added. With `force`
   the entry goes in whatever is typed. `out` brings its own text and capacity. */
QUERY_EXPORT int32_t Query_TypeaheadA(tagQUERYCOMPONENT* component, const char* entry, int32_t force,
                                      const tagQUERYSTRINGA* in, tagQUERYSTRINGA* out);

/* From the stored form, which is the same in every language, and into it. That form holds zero bytes: it
   always goes with its length. The option "[client,31]" reads the form of version 3.1. */
QUERY_EXPORT int32_t Query_DecodeQueryA(tagQUERYCOMPONENT* component, const char* stored, uint32_t length,
                                        const char* options, char* buffer, uint32_t size);
QUERY_EXPORT int32_t Query_EncodeQueryA(tagQUERYCOMPONENT* component, const char* query, char* buffer,
                                        uint32_t size, uint32_t* length);

/* The server text of a typed query. Options: "[selected]", "[server,31]", and for plain words "[maxhits,N]".

   A faulty query gives QUERY_FAILED, and still a server text: what stands before the fault, then an error
   element with the message. The engine answers that part and succeeds, so only this result tells that the
   query is bad. */
QUERY_EXPORT int32_t Query_ClientToServerA(tagQUERYCOMPONENT* component, const char* query,
                                           const char* options, char* buffer, uint32_t size);
/* The typed text that a server text was made of; empty when it does not say. */
QUERY_EXPORT int32_t Query_ServerToClientA(tagQUERYCOMPONENT* component, const char* query, char* buffer,
                                           uint32_t size);

/* A copy of the engine's map whose texts are labels for the user, with their numbers of hits. */
QUERY_EXPORT int32_t Query_TranslateMapA(tagQUERYCOMPONENT* component, const char* query,
                                         const tagQUERYMAPNODEA* map, tagQUERYMAPNODEA** copy);
QUERY_EXPORT int32_t Query_FreeMapA(tagQUERYCOMPONENT* component, tagQUERYMAPNODEA* copy);

#ifdef __cplusplus
}

static_assert(sizeof(tagQUERYPROPERTIESA) == 392 && sizeof(tagQUERYITERATORINFOA) == 3076);
#endif

#endif
