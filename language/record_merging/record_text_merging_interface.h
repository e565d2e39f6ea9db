/* The interface of a library that merges the texts of a record if they were changed both in the shadow of an
   infobase and in its master.

   The engine loads the library by name. It must export the three SrvRec_ functions. The engine passes them a
   table of functions that they can call. The first parameter of these functions is the table itself. They
   return 0, or an error code and a message in `errorText`. The library's functions return errors in the same
   way. The functions in the table can be called only while one of the library's functions is running. */
#ifndef LANGUAGE_RECONCILE_SRV_REC_H
#define LANGUAGE_RECONCILE_SRV_REC_H

#include "common/txr.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Versions of a record's text. */
enum {
  SRVREC_ORIGINAL_MASTER = 0, /* the master's text when the shadow changed it for the first time, or when it
                                 was last reconciled */
  SRVREC_SHADOW = 1,
  SRVREC_NEW_MASTER = 2 /* contains a remark if the master has deleted the record */
};

/* The text fields that contain these versions in a merged text. */
#define SRVREC_SHADOW_FIELD "Shadow"
#define SRVREC_ORIGINAL_MASTER_FIELD "Original Master"
#define SRVREC_NEW_MASTER_FIELD "New Master"

/* Options for a run: the versions that the merged text should contain. */
enum {
  SRVREC_WITH_ORIGINAL_MASTER = 1,
  SRVREC_WITH_NEW_MASTER = 2,
  SRVREC_WITH_SHADOW = 4,
  SRVREC_WITH_ANY = 7
};

enum { SRVREC_PAGE_SIZE = 4096, SRVREC_ERROR_SIZE = 512 };

typedef struct RECONCILECALLBACK RECONCILECALLBACK;
typedef struct tagRECONWRITE tagRECONWRITE; /* a text that is being written */
typedef struct tagRECONPAGE tagRECONPAGE;   /* temporary memory, which is freed at the end of the run at the
                                               latest */

struct RECONCILECALLBACK {
  int32_t (*Reconcile_GetFieldInfo)(RECONCILECALLBACK* table, const tagTAVID* field, uint32_t* type,
                                    uint32_t* flags);
  /* The caller must set the sizes of the structures. */
  int32_t (*Reconcile_GetLevelInfo)(RECONCILECALLBACK* table, const tagTAVID* level, tagTAVSTYLE* style,
                                    tagTAVPARA* para, tagTAVCHARA* character);
  int32_t (*Reconcile_GetFieldID)(RECONCILECALLBACK* table, const char* name, tagTAVID* field);
  /* Creates a text field. */
  int32_t (*Reconcile_CreateField)(RECONCILECALLBACK* table, const char* name, tagTAVID* field,
                                   const tagTAVCHARA* character);
  /* Sends the tokens of one version to `proc` until it returns 0. */
  int32_t (*Reconcile_ReadRecord)(RECONCILECALLBACK* table, uint32_t version, TXRPROC proc, void* context);
  int32_t (*Reconcile_WriteOpen)(RECONCILECALLBACK* table, tagRECONWRITE** writer);
  int32_t (*Reconcile_WriteRecord)(RECONCILECALLBACK* table, tagRECONWRITE* writer, uint32_t token,
                                   uintptr_t a, uintptr_t b);
  /* The writer becomes invalid even if this function fails. */
  int32_t (*Reconcile_WriteClose)(RECONCILECALLBACK* table, tagRECONWRITE* writer);
  int32_t (*Reconcile_AllocateTemp)(RECONCILECALLBACK* table, tagRECONPAGE** page);
  int32_t (*Reconcile_FreeTemp)(RECONCILECALLBACK* table, tagRECONPAGE* page);
  int32_t (*Reconcile_LockTemp)(RECONCILECALLBACK* table, tagRECONPAGE* page, void** address);
  int32_t (*Reconcile_UnlockTemp)(RECONCILECALLBACK* table, tagRECONPAGE* page);

  uint32_t pageSize; /* SRVREC_PAGE_SIZE */
  char errorText[SRVREC_ERROR_SIZE];
  void* data;            /* used by the engine */
  void* state;           /* used by the library, between SrvRec_ReconcileInit and SrvRec_ReconcileTerminate */
  tagRECONWRITE* writer; /* used by the library for the writer that is currently open */
};

/* Called once at the beginning of a run. If it fails, the run ends immediately. Otherwise,
   SrvRec_ReconcileTerminate is called at the end in any case. `kind` is a value from the caller of the
   engine, and has no meaning for the library. */
typedef int32_t SrvRec_ReconcileInit_Func(uint32_t kind, uint32_t options, RECONCILECALLBACK* table);
/* Called once for each record. Writes the merged text of this record. */
typedef int32_t SrvRec_ReconcileText_Func(uint32_t kind, uint32_t options, RECONCILECALLBACK* table);
typedef int32_t SrvRec_ReconcileTerminate_Func(RECONCILECALLBACK* table);

#ifdef __cplusplus
}
#endif

#endif
