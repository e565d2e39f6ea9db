/* Structures and callbacks that are used in both the client interface (manager/tav.h) and the interface of
   the engines (engine/engine_interface.h). */
#ifndef ENGINE_SRV_RECORDS_H
#define ENGINE_SRV_RECORDS_H

#include "common/result_codes.h"
#include "common/txr.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
  TAV_PATH_SIZE = 512, /* size of buffers for paths and locators */
  TAV_NAME_SIZE = 128  /* size of buffers for names */
};

/* Changes to a page. A callback of the type TavPageEventProc receives one of these values, and the parameters
   `first` and `count`: the change affects `count` records, beginning with the record `first`. If `count` is
   0xFFFFFFFF, it affects all records, starting with `first`. */
enum {
  TAV_PAGE_INSERTED = 0,
  TAV_PAGE_REMOVED = 1,
  TAV_PAGE_REBUILT = 2, /* `first` is 0; `count` is 1 if a refresh has repeated the query, otherwise 0 */
  TAV_PAGE_CHANGED = 3,
  TAV_PAGE_DESTROYED = 4 /* the page is about to be destroyed; only the manager sends this event */
};

/* What a running query reports to its client. The client's callback can cancel the query. */
enum {
  TAV_QUERY_DONE = 0,     /* value: number of hits; return 0 to apply the query, 1 to be called again,
                             anything else to cancel */
  TAV_QUERY_PARTIAL = 1,  /* the first results are available; return -1 to cancel */
  TAV_QUERY_WORKING = 2,  /* sent repeatedly; return -1 to cancel */
  TAV_QUERY_PARTITION = 3 /* the hits are grouped by another level; value: address of its ID, or 0; return -1
                             to cancel */
};

/* A client's open infobase. Only the manager can access its members. */
typedef struct tagTAV tagTAV;

/* The master of a shadow has a lower version than when the shadow was created or last reconciled. */
enum { TAV_MASTER_IS_OLDER = 2 };

/* Flags of tagTAVCREATEOPTIONSA. */
enum {
  TAVCREATE_SHADOW = 1,       /* creates a shadow of `master` */
  TAVCREATE_PHRASES = 2,      /* index option 0x10 (TAVFIELD_POSITIONS) for the text of the infobase */
  TAVCREATE_STOP_WORDS = 4,   /* index option 0x20 (TAVFIELD_NO_STOP_WORDS) for the text of the infobase; has
                                 no effect without TAVCREATE_PHRASES */
  TAVCREATE_HEADINGS = 8,     /* the index contains the headings */
  TAVCREATE_DEFINITIONS = 16, /* creates an independent infobase with settings of `master`; see
                                 Tav_CreateInfobaseA */
  TAVCREATE_CONTINUE = 32     /* with TAVCREATE_DEFINITIONS: the infobase is a new edition of `master` */
};

typedef struct tagTAVCREATEOPTIONSA {
  uint32_t size; /* size of this structure */
  uint32_t flags;
  uint32_t compression; /* 0 none, 1 compressed, 2 compressed with a table for this infobase */
  tagTAV* master;       /* engines ignore this member, because they get the master as an argument */
  char language[128];   /* empty for the default module */
  char text[512];       /* not used */
  uint32_t encryption;  /* 0 none, 1 pass phrase, 2 or 3 pass phrase and encrypted pages */
  char passPhrase[1024];
} tagTAVCREATEOPTIONSA;

typedef struct tagTAVOPENOPTIONSA {
  uint32_t size;        /* 1044, or 1040 without the last member */
  uint32_t masterDepth; /* maximum number of masters to open for a shadow; 0 for all, 1 for none */
  uint32_t access;      /* 2 for shared editing, 3 for exclusive editing; any other value for reading */
  uint32_t fixedAccess; /* nonzero if the access must never be changed after opening */
  char passPhrase[1024];
  uint32_t reserved; /* must be 0 */
} tagTAVOPENOPTIONSA;

/* Flags of tagTAVOPTIMIZEOPTIONSA. */
enum {
  TAVOPTIMIZE_COMPRESSION = 1, /* apply `compression` and `table` */
  TAVOPTIMIZE_RENUMBER = 2,    /* give the records the positions 1, 2, 3 and so on */
  TAVOPTIMIZE_SECURITY = 4,    /* apply `encryption` and `passPhrase` */
  TAVOPTIMIZE_EXPORT = 8       /* write only the compression table; fails unless the infobase has its own */
};

typedef struct tagTAVOPTIMIZEOPTIONSA {
  uint32_t size; /* 1044 */
  uint32_t flags;
  uint32_t compression; /* as in tagTAVCREATEOPTIONSA */
  uint32_t table; /* if `compression` is 2: 0 to keep the table, 1 to create it from terms, 2 from terms and
                     texts */
  uint32_t encryption;
  char passPhrase[1024];
} tagTAVOPTIMIZEOPTIONSA;

/* The number of records in each list of a page. */
typedef struct tagTAVCOUNT {
  uint32_t size; /* 36, set by the caller */
  uint32_t view;
  uint32_t hits;
  uint32_t partition;
  uint32_t partitionHits;
  uint32_t tagged;
  uint32_t selected;
  uint32_t reconciled;
  uint32_t reconcileNeeded;
} tagTAVCOUNT;

/* The positions of a page's record in the other lists of the page, counted from 1. The flag for a position is
   1 if the record is in the list, 0 if it would come before the first entry, and 2 if it would come after the
   entry at this position. */
typedef struct tagTAVLOCATION {
  uint32_t size; /* the caller's value isn't changed */
  uint32_t hit;
  uint32_t hitFlag;
  uint32_t partition;
  uint32_t partitionFlag;
  uint32_t partitionHit;
  uint32_t partitionHitFlag;
} tagTAVLOCATION;

/* Callbacks. `user` is the value that was passed together with the callback. Unless stated otherwise, they
   return nonzero to continue and 0 to stop. */

/* Reports progress. `percent` is 0 to 100. If it is 0xFFFFFFFF, `step` contains a line for a report instead;
   0xFFFFFFFE means that this line is a warning. */
typedef int (*TavProgressProc)(void* user, uint32_t percent, const char* step);
typedef int32_t (*TavQueryProc)(void* user, uint32_t code, uintptr_t value);
/* Called repeatedly while another computer is saving the file. Returns whether to continue waiting. Must not
   call any function of the manager or the engine. */
typedef int32_t (*TavWaitProc)(void* user, const char* path);
/* Receives one node of a query. `kind` is 0 for a message, 1 for a term and 2 for an operator. The operands
   of an operator are the `children` nodes before it. `hits` is 0xFFFFFFFF if the hits weren't counted. */
typedef int32_t (*TavQueryMapProc)(void* user, uint32_t kind, uint32_t children, const char* text,
                                   uint32_t hits);
typedef int32_t (*TavParentProc)(void* user, const tagTAVID* level, const tagTAVID* record,
                                 const char* heading, uint32_t length);

#ifdef __cplusplus
}

static_assert(sizeof(tagTAVCREATEOPTIONSA) == 1696 && sizeof(tagTAVOPENOPTIONSA) == 1044);
static_assert(sizeof(tagTAVOPTIMIZEOPTIONSA) == 1044);
static_assert(sizeof(tagTAVCOUNT) == 36 && sizeof(tagTAVLOCATION) == 28);
#endif

#endif
