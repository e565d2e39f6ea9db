/* What the client interface and the engines' entry points have in common: option records and callbacks. */
#ifndef ENGINE_SRV_RECORDS_H
#define ENGINE_SRV_RECORDS_H

#include "common/result_codes.h"
#include "common/txr.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
  TAV_PATH_SIZE = 512, /* buffers for paths and locators */
  TAV_NAME_SIZE = 128  /* buffers for names */
};

/* What happened to a page: to `count` records from `first` on, 0xFFFFFFFF for all that follow. */
enum {
  TAV_PAGE_INSERTED = 0,
  TAV_PAGE_REMOVED = 1,
  TAV_PAGE_REBUILT = 2, /* first is 0; count 1: the same query was asked again; else 0 */
  TAV_PAGE_CHANGED = 3,
  TAV_PAGE_DESTROYED = 4 /* it is about to go; only the manager says so */
};

/* What a running query tells its caller. */
enum {
  TAV_QUERY_DONE = 0,     /* value: the number of hits; 0 takes them, 1 asks again, else canceled */
  TAV_QUERY_PARTIAL = 1,  /* first results are there; -1 cancels */
  TAV_QUERY_WORKING = 2,  /* asked again and again; -1 cancels */
  TAV_QUERY_PARTITION = 3 /* value: address of the new partition's ID, or 0; -1 cancels */
};

/* The client's infobase handle. Only the manager looks behind it. */
typedef struct tagTAV tagTAV;

/* The master of a shadow has a lower version than when the shadow was made or last reconciled. */
enum { TAV_MASTER_IS_OLDER = 2 };

/* Flags of tagTAVCREATEOPTIONSA. */
enum {
  TAVCREATE_SHADOW = 1,       /* a shadow of the master */
  TAVCREATE_PHRASES = 2,      /* index option 0x10 of the text */
  TAVCREATE_STOP_WORDS = 4,   /* index option 0x20 of the text */
  TAVCREATE_HEADINGS = 8,     /* headings are kept */
  TAVCREATE_DEFINITIONS = 16, /* an infobase of its own, with the definitions of `master` */
  TAVCREATE_CONTINUE = 32     /* with TAVCREATE_DEFINITIONS: its records continue those of `master` */
};

typedef struct tagTAVCREATEOPTIONSA {
  uint32_t size; /* sizeof */
  uint32_t flags;
  uint32_t compression; /* 0 none, 1 compressed, 2 compressed with the infobase's table */
  tagTAV* master;       /* engines get it as an argument of its own */
  char language[128];   /* empty: the default module */
  char text[512];       /* not used */
  uint32_t encryption;  /* 0 none, 1 pass phrase, 2 or 3 pass phrase and encrypted pages */
  char passPhrase[1024];
} tagTAVCREATEOPTIONSA;

typedef struct tagTAVOPENOPTIONSA {
  uint32_t size;        /* 1044; 1040 without the last word */
  uint32_t masterDepth; /* 0 every master of a shadow, 1 the file alone, n at most n levels of masters */
  uint32_t access;      /* 2 shared reading and writing, 3 alone; anything else reads */
  uint32_t fixedAccess; /* nonzero: never changed after opening */
  char passPhrase[1024];
  uint32_t reserved; /* 0 */
} tagTAVOPENOPTIONSA;

/* Flags of tagTAVOPTIMIZEOPTIONSA. */
enum {
  TAVOPTIMIZE_COMPRESSION = 1, /* `compression` is given */
  TAVOPTIMIZE_RENUMBER = 2,    /* records get the positions 1, 2, 3 and so on */
  TAVOPTIMIZE_SECURITY = 4,    /* `encryption` and `passPhrase` are given */
  TAVOPTIMIZE_EXPORT = 8       /* only the compression table is written */
};

typedef struct tagTAVOPTIMIZEOPTIONSA {
  uint32_t size; /* 1044 */
  uint32_t flags;
  uint32_t compression; /* as when creating */
  uint32_t table; /* with compression 2: 0 keep the table, 1 rebuild from terms, 2 from terms and texts */
  uint32_t encryption;
  char passPhrase[1024];
} tagTAVOPTIMIZEOPTIONSA;

/* How many records a page's lists hold. */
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

/* Where a record stands in the other lists. Ordinals count from 1. A flag is 1 when the record is in the
   list, 0 when it comes before the first entry, 2 when it comes after the entry at the ordinal. */
typedef struct tagTAVLOCATION {
  uint32_t size; /* left as the caller set it */
  uint32_t hit;
  uint32_t hitFlag;
  uint32_t partition;
  uint32_t partitionFlag;
  uint32_t partitionHit;
  uint32_t partitionHitFlag;
} tagTAVLOCATION;

/* Callbacks. `user` is the value that the caller gave with the callback. They go on with nonzero and stop
   with 0, unless they say otherwise. */

/* 0 to 100. Or a line for the report in `step`: 0xFFFFFFFF, and 0xFFFFFFFE when that line is a warning. */
typedef int (*TavProgressProc)(void* user, uint32_t percent, const char* step);
typedef int32_t (*TavQueryProc)(void* user, uint32_t code, uintptr_t value);
/* Whether to wait on while another computer saves the file. Calls neither manager nor engine. */
typedef int32_t (*TavWaitProc)(void* user, const char* path);
/* A node of the query: 0 a message, 1 a term, 2 an operator over the `children` nodes delivered before it.
   `hits` is 0xFFFFFFFF when they were not counted. */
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
