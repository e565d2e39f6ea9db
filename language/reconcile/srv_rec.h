/* How the engine has the texts of one record merged, when the shadow of an infobase and its master have both
 * changed it.
 *
 * The module for that is loaded by name and exports the three SrvRec_ functions. The engine gives it a table
 * of functions, each of which takes the table first and returns 0 or a code with a text in `errorText`. What
 * a function of the module returns is handled alike. Functions may only be called while the module is. */
#ifndef LANGUAGE_RECONCILE_SRV_REC_H
#define LANGUAGE_RECONCILE_SRV_REC_H

#include "common/txr.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Versions of a record's text. */
enum {
  SRVREC_ORIGINAL_MASTER = 0, /* the master's, when the shadow changed it or was last reconciled */
  SRVREC_SHADOW = 1,
  SRVREC_NEW_MASTER = 2 /* a remark when the master no longer has the record */
};

/* The text fields around them in a merged text. */
#define SRVREC_SHADOW_FIELD "Shadow"
#define SRVREC_ORIGINAL_MASTER_FIELD "Original Master"
#define SRVREC_NEW_MASTER_FIELD "New Master"

/* Which versions the merged text has; the options of a run. */
enum {
  SRVREC_WITH_ORIGINAL_MASTER = 1,
  SRVREC_WITH_NEW_MASTER = 2,
  SRVREC_WITH_SHADOW = 4,
  SRVREC_WITH_ANY = 7
};

enum { SRVREC_PAGE_SIZE = 4096, SRVREC_ERROR_SIZE = 512 };

typedef struct RECONCILECALLBACK RECONCILECALLBACK;
typedef struct tagRECONWRITE tagRECONWRITE; /* a text being written */
typedef struct tagRECONPAGE tagRECONPAGE;   /* scratch memory, gone with the run at the latest */

struct RECONCILECALLBACK {
  int32_t (*Reconcile_GetFieldInfo)(RECONCILECALLBACK* table, const tagTAVID* field, uint32_t* type,
                                    uint32_t* flags);
  /* The size words of the records are set by the caller. */
  int32_t (*Reconcile_GetLevelInfo)(RECONCILECALLBACK* table, const tagTAVID* level, tagTAVSTYLE* style,
                                    tagTAVPARA* para, tagTAVCHARA* character);
  int32_t (*Reconcile_GetFieldID)(RECONCILECALLBACK* table, const char* name, tagTAVID* field);
  /* A text field. */
  int32_t (*Reconcile_CreateField)(RECONCILECALLBACK* table, const char* name, tagTAVID* field,
                                   const tagTAVCHARA* character);
  /* Sends the tokens of a version until `proc` returns 0. */
  int32_t (*Reconcile_ReadRecord)(RECONCILECALLBACK* table, uint32_t version, TXRPROC proc, void* context);
  int32_t (*Reconcile_WriteOpen)(RECONCILECALLBACK* table, tagRECONWRITE** writer);
  int32_t (*Reconcile_WriteRecord)(RECONCILECALLBACK* table, tagRECONWRITE* writer, uint32_t token,
                                   uintptr_t a, uintptr_t b);
  /* Frees the writer in every case. */
  int32_t (*Reconcile_WriteClose)(RECONCILECALLBACK* table, tagRECONWRITE* writer);
  int32_t (*Reconcile_AllocateTemp)(RECONCILECALLBACK* table, tagRECONPAGE** page);
  int32_t (*Reconcile_FreeTemp)(RECONCILECALLBACK* table, tagRECONPAGE* page);
  int32_t (*Reconcile_LockTemp)(RECONCILECALLBACK* table, tagRECONPAGE* page, void** address);
  int32_t (*Reconcile_UnlockTemp)(RECONCILECALLBACK* table, tagRECONPAGE* page);

  uint32_t pageSize; /* SRVREC_PAGE_SIZE */
  char errorText[SRVREC_ERROR_SIZE];
  void* data;            /* the engine's own */
  void* state;           /* the module's own, from init to terminate */
  tagRECONWRITE* writer; /* the module's: the one in use */
};

/* Once for a run, which ends with it when it fails; otherwise terminate follows in any case. `kind` is the
 * caller's and has no meaning here. */
typedef int32_t SrvRec_ReconcileInit_Func(uint32_t kind, uint32_t options, RECONCILECALLBACK* table);
/* Once for each record: writes its merged text. */
typedef int32_t SrvRec_ReconcileText_Func(uint32_t kind, uint32_t options, RECONCILECALLBACK* table);
typedef int32_t SrvRec_ReconcileTerminate_Func(RECONCILECALLBACK* table);

#ifdef __cplusplus
}
#endif

#endif
