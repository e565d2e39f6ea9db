/* What a rights server exports: it decides who may open a rights-managed infobase. */
#pragma once

#include "engine/srv.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The engine fills size, options and pass phrase; the server the rest. */
typedef struct tagRMOPENINFOA {
  uint32_t size;
  uint32_t privileges;
  uint32_t secondPrivileges;
  char userName[4096];             /* the query that says which records the user may see */
  tagTAVSECURE_PASSBLK passPhrase; /* of the infobase: version 512, or 528 with the phrase itself */
  tagRMOPT options;                /* of the program that opens the infobase */
  uint32_t isContentSession;
  const char* userPassPhrase;
} tagRMOPENINFOA;

/* Exported as `RM_Permission`. The functions return 0 for success. */
typedef struct tagRMPERMISSION {
  uint32_t size;
  int32_t (*RMPM_Initialize)(uint32_t locale);
  void (*RMPM_Terminate)(void);
  const char* (*RMPM_GetErrorA)(void); /* why the last call has failed */
  /* `header` has 144 bytes. */
  int32_t (*RMPM_RequestInfobaseOpenA)(const tagTAVID* infobase, const void* header, const char* path,
                                       tagRMOPENINFOA* rights, void** handle);
  int32_t (*RMPM_RequestInfobaseClose)(void* handle);
} tagRMPERMISSION;

#ifdef __cplusplus
}
#endif
