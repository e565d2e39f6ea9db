/* The interface of a rights server, which decides who can open a rights-managed infobase. */
#pragma once

#include "engine/engine_interface.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The engine sets size, options, isContentSession and userPassPhrase. The server sets the other members. */
typedef struct tagRMOPENINFOA {
  uint32_t size;
  uint32_t privileges;
  uint32_t secondPrivileges;
  char userName[4096];             /* a query for the records that the user can see */
  tagTAVSECURE_PASSBLK passPhrase; /* the infobase's pass phrase: its digest (version 512) or the
                                      phrase itself (version 528) */
  tagRMOPT options;                /* of the program that opens the infobase */
  uint32_t isContentSession;
  const char* userPassPhrase;
} tagRMOPENINFOA;

/* Exported as `RM_Permission`. The functions return 0 for success. */
typedef struct tagRMPERMISSION {
  uint32_t size;
  int32_t (*RMPM_Initialize)(uint32_t locale);
  void (*RMPM_Terminate)(void);
  const char* (*RMPM_GetErrorA)(void); /* the reason why the last call failed */
  /* `header` has 144 bytes. */
  int32_t (*RMPM_RequestInfobaseOpenA)(const tagTAVID* infobase, const void* header, const char* path,
                                       tagRMOPENINFOA* rights, void** handle);
  int32_t (*RMPM_RequestInfobaseClose)(void* handle);
} tagRMPERMISSION;

#ifdef __cplusplus
}
#endif
