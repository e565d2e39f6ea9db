/* The entry points of an engine.

   Every engine exports these functions, and so does the plug-in that stands between the manager and the
   engines. They are bound by name. A function that can fail returns 0 or a result code and writes its
   text into `error`, the caller's buffer of SRV_ERROR_SIZE bytes. `version`, which may be null, receives
   the change version of the infobase. No exception leaves a function or a callback.

   A callback that returns a number goes on with nonzero and stops with 0, unless it says otherwise.
   Texts are Windows-1252 and end with a zero byte; names have at most 127 characters. */
#ifndef ENGINE_SRV_H
#define ENGINE_SRV_H

#include "engine/srv_records.h"

#ifdef __cplusplus
extern "C" {
#endif

enum { SRV_ERROR_SIZE = 512 };

/* Kinds of named items. */
enum {
  SRV_HIGHLIGHTER = 1,
  SRV_CHAR_STYLE = 2,
  SRV_LINK_STYLE = 3,
  SRV_PARA_STYLE = 4,
  SRV_LEVEL = 5,
  SRV_FIELD = 6,
  SRV_GROUP = 7,
  SRV_BOOKMARK = 8,
  SRV_DESTINATION = 9,
  /* Only Srv_Iterate takes these. The scope names what the list belongs to. */
  SRV_FIELD_TERMS = 4097,       /* scope: a field */
  SRV_WORDS = 4098,             /* every indexed word */
  SRV_OBJECTS = 4099,           /* scope: a class of objects */
  SRV_HIGHLIGHTER_TERMS = 4100, /* scope: a highlighter */
  SRV_PROPERTIES = 4101,        /* scope: "%u %u:%u:%u:%u", the owner's kind and the words of its ID */
  SRV_CHILDREN = 4102,          /* scope: a contents path, empty for the top */
  SRV_HEADINGS = 4103           /* scope: a level */
};

/* Flags of a name that Srv_Iterate delivers. */
enum {
  SRV_NAME_AT_START = 1, /* the name at the start position */
  SRV_NAME_FIRST = 2,    /* the first of the list */
  SRV_NAME_LAST = 4      /* the last of the list */
};

/* Handles. They are valid until the function that closes or destroys them. */
typedef struct tagSRVSESSION tagSRVSESSION;
typedef struct tagSRVTAV tagSRVTAV; /* an open infobase */
typedef struct tagSRVBINDER tagSRVBINDER;
typedef struct tagSRVPAGE tagSRVPAGE;
typedef struct tagSRVOBJECT tagSRVOBJECT;
typedef struct tagSRVRECORD tagSRVRECORD;

typedef struct tagBRIXASRVINFO {
  uint32_t size; /* 1352, set by the caller */
  uint32_t unused;
  uint32_t infobaseVersion; /* 1024 for the current format */
  tagTAVID id;
  tagTAVID defaultPartition; /* a level; none when zero */
  char locator[512];
  char masterLocator[512]; /* empty unless a shadow */
  char revisionDate[128];
  uint32_t isWriteable;
  uint32_t isReconcileNeeded; /* 0, 1 or TAV_MASTER_IS_OLDER */
  uint32_t isBound;           /* 0 */
  uint32_t isOpenedAsOwner;
  uint32_t isRightsManaged;
  char localeName[128]; /* the language module's file */
  uint32_t locale;
  uint32_t languageModule; /* its identifier */
} tagBRIXASRVINFO;

/* Who asks the rights server: kind 3 carries the session in which its collection file is open. */
typedef struct tagRMOPT {
  uint32_t kind;
  tagSRVSESSION* session;
} tagRMOPT;

/* The salted digest of a pass phrase. */
typedef struct tagTAVSECURE_PASSBLK {
  uint8_t bytes[66];
} tagTAVSECURE_PASSBLK;

/* Callbacks. `user` is the value that the caller gave with the callback. */

typedef void (*SrvSessionProc)(void* user, void* pointer, uint32_t value, int32_t number);
typedef void (*SrvInfobaseProc)(void* user, tagSRVTAV* tav);
typedef void (*SrvModuleProc)(void* user, const char* name);
/* A master is not where `path` (TAV_PATH_SIZE bytes) says, or is another infobase. Returns 0 to have the
   path that now stands there tried, anything else to give up. Attempts count from 0; both texts are null. */
typedef int32_t (*SrvLocateProc)(void* user, const tagTAVID* master, const char* text, uint32_t attempt,
                                 char* path, const char* secondText);
typedef int32_t (*SrvNameProc)(void* user, uint32_t flags, const char* name);
typedef void (*SrvPropertyProc)(void* user, const tagTAVID* owner, uint32_t type, const char* name,
                                const void* value, uint32_t size);
typedef void (*SrvPageEventProc)(void* user, tagSRVPAGE* page, uint32_t event, uint32_t first,
                                 uint32_t count);
/* The next bytes of a record's stored text. */
typedef int32_t (*SrvRecordTextProc)(void* user, const tagTAVID* record, const void* bytes, uint32_t count);

#define SRV_EXPORT __attribute__((visibility("default")))

/* The library. Starts are counted. */

SRV_EXPORT uint32_t Srv_GetServerVersion(void);
SRV_EXPORT int32_t Srv_Initialize(uint32_t locale, char* error);
SRV_EXPORT void Srv_Terminate(void);
/* Takes a locator that this library serves and gives the server's full name (TAV_NAME_SIZE bytes), else 5. */
SRV_EXPORT int32_t Srv_GetFullServerName(const char* locator, char* name, char* error);
SRV_EXPORT void Srv_MemoryUsage(uint32_t first, uint32_t second);
/* See Tav_SetWaitProc. */
SRV_EXPORT void Srv_SetWaitProc(TavWaitProc proc, void* user);

/* Sessions. */

SRV_EXPORT int32_t Srv_CreateSession(const char* server, SrvSessionProc proc, void* user,
                                     tagSRVSESSION** session, char* error);
/* Closes the session's infobases without saving. */
SRV_EXPORT void Srv_DestroySession(tagSRVSESSION* session);
SRV_EXPORT int32_t Srv_ValidateSession(tagSRVSESSION* session);
SRV_EXPORT void Srv_DumpSession(tagSRVSESSION* session);
SRV_EXPORT void Srv_SetContentSession(tagSRVSESSION* session);
/* The infobases of the session that have a file on the volume of `path`. */
SRV_EXPORT int32_t Srv_EnumInfobasesOnVolume(tagSRVSESSION* session, const char* path, SrvInfobaseProc proc,
                                             void* user, char* error);
SRV_EXPORT int32_t Srv_EnumLanguageModules(tagSRVSESSION* session, SrvModuleProc proc, void* user,
                                           char* error);
/* `file` has TAV_PATH_SIZE bytes. */
SRV_EXPORT int32_t Srv_GetLanguageModuleInfo(tagSRVSESSION* session, const char* module, char* file,
                                             uint32_t* first, uint32_t* second, char* error);
/* 1024 for a file of the current format, 0 with a text when it is none that this library reads. */
SRV_EXPORT uint32_t Srv_GetFileVersion(tagSRVSESSION* session, const char* locator, char* error);

/* Infobases. `client` is kept for Srv_GetClientParam; `rights` receives the privilege bits. */

SRV_EXPORT int32_t Srv_CreateInfobase(tagSRVSESSION* session, const char* locator, tagSRVTAV* master,
                                      const tagTAVCREATEOPTIONSA* options, void* client, uint32_t* rights,
                                      tagSRVTAV** tav, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_DestroyInfobase(tagSRVSESSION* session, const char* locator, char* error);
SRV_EXPORT int32_t Srv_OpenInfobase(tagSRVSESSION* session, const char* locator,
                                    const tagTAVOPENOPTIONSA* options, void* client, SrvLocateProc locate,
                                    void* user, uint32_t* rights, tagSRVTAV** tav, uint32_t* version,
                                    char* error);
SRV_EXPORT int32_t Srv_OpenInfobaseEx(tagSRVSESSION* session, const char* locator,
                                      const tagTAVOPENOPTIONSA* options, void* client, SrvLocateProc locate,
                                      void* user, uint32_t* rights, tagSRVTAV** tav,
                                      const tagRMOPT* rightsOptions, uint32_t* version, char* error);
/* Whatever was not saved is gone. */
SRV_EXPORT void Srv_CloseInfobase(tagSRVTAV* tav);
/* Takes in what others have saved. */
SRV_EXPORT int32_t Srv_RefreshInfobase(tagSRVTAV* tav, uint32_t* version, char* error);
/* The same for a client who may not want to wait until all queries are answered anew. */
SRV_EXPORT int32_t Srv_RefreshInfobaseEx(tagSRVTAV* tav, TavQueryProc proc, void* user, uint32_t* version,
                                         char* error);
SRV_EXPORT int32_t Srv_Commit(tagSRVTAV* tav, TavProgressProc progress, void* user, uint32_t* version,
                              char* error);
SRV_EXPORT int32_t Srv_Rollback(tagSRVTAV* tav, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_UpdateIndex(tagSRVTAV* tav, TavProgressProc progress, void* user, uint32_t* version,
                                   char* error);
SRV_EXPORT int32_t Srv_ChangePassPhrase(tagSRVTAV* tav, const char* oldPhrase, const char* newPhrase,
                                        uint32_t* version, char* error);
/* Checks the stored structures, with `fast` only the pages. */
SRV_EXPORT int32_t Srv_Confirm(tagSRVTAV* tav, int32_t fast, TavProgressProc progress, void* user,
                               uint32_t* version, char* error);
/* Writes an optimized copy to `path`. */
SRV_EXPORT int32_t Srv_Optimize(tagSRVTAV* tav, const char* path, const tagTAVOPTIMIZEOPTIONSA* options,
                                TavProgressProc progress, void* user, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetOptions(tagSRVTAV* tav, tagTAVCREATEOPTIONSA* create, tagTAVOPENOPTIONSA* open,
                                  uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_Validate(tagSRVTAV* tav);
SRV_EXPORT void Srv_Dump(tagSRVTAV* tav);
SRV_EXPORT int32_t Srv_GetInfo(tagSRVTAV* tav, tagBRIXASRVINFO* info, uint32_t* version, char* error);
/* Sets the default partition, a level's ID; null removes it. */
SRV_EXPORT int32_t Srv_SetInfo(tagSRVTAV* tav, const tagTAVID* defaultPartition, uint32_t* version,
                               char* error);
/* Both buffers have TAV_PATH_SIZE bytes. */
SRV_EXPORT int32_t Srv_GetControlFilePaths(tagSRVTAV* tav, char* logPath, char* lockPath, uint32_t* version,
                                           char* error);
SRV_EXPORT int32_t Srv_SetControlFilePaths(tagSRVTAV* tav, const char* logPath, const char* lockPath,
                                           uint32_t* version, char* error);
/* 0 done, 1 failed, 2 an empty pass phrase. */
SRV_EXPORT int32_t Srv_ProcessInfobasePassPhrase(tagSRVTAV* tav, const char* passPhrase,
                                                 tagTAVSECURE_PASSBLK* block, char* error);
/* Nonzero when the pass phrase belongs to the block; 0 otherwise and on any failure. */
SRV_EXPORT int32_t Srv_ValidateInfobasePassPhrase(tagSRVTAV* tav, const char* passPhrase,
                                                  const tagTAVSECURE_PASSBLK* block, char* error);
/* A name of 16 bytes and 48 bytes of data that the rights server keeps in the infobase. */
SRV_EXPORT int32_t Srv_SetRightsManagerData(tagSRVTAV* tav, const char* name, const void* data,
                                            uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetRightsManagerData(tagSRVTAV* tav, char* name, void* data, uint32_t* version,
                                            char* error);
/* Kind 0 reconciles everything but record texts. */
SRV_EXPORT int32_t Srv_ReconcileShadow(tagSRVTAV* tav, uint32_t kind, uint32_t options,
                                       TavProgressProc progress, void* user, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReconcileRecord(tagSRVPAGE* page, uint32_t kind, uint32_t options, uint32_t index,
                                       uintptr_t unused1, uintptr_t unused2, uintptr_t unused3,
                                       uint32_t* version, char* error);

/* Levels. The size words of the format records are set by the caller. An ID that is wanted for a new item may
   be null. */

/* The new level goes right above the level named `before`, and takes its depth. */
SRV_EXPORT int32_t Srv_AddLevel(tagSRVTAV* tav, const char* name, const char* before,
                                const tagTAVSTYLE* style, const tagTAVPARA* para,
                                const tagTAVCHARA* character, const tagTAVID* wanted, tagTAVID* id,
                                uint32_t* depth, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadLevelName(tagSRVTAV* tav, const char* name, tagTAVID* id, uint32_t* depth,
                                     tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                                     uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadLevelDepth(tagSRVTAV* tav, uint32_t depth, char* name, tagTAVID* id,
                                      tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                                      uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadLevel(tagSRVTAV* tav, const tagTAVID* id, char* name, uint32_t* depth,
                                 tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                                 uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_WriteLevel(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style,
                                  const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* version,
                                  char* error);

/* Fields. Types: 1 text, 2 whole number, 3 decimal number, 4 date, 5 time. */

SRV_EXPORT int32_t Srv_AddField(tagSRVTAV* tav, const char* name, uint32_t type, uint32_t indexOptions,
                                const tagTAVCHARA* character, uint32_t flags, const tagTAVID* wanted,
                                tagTAVID* id, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadFieldName(tagSRVTAV* tav, const char* name, tagTAVID* id, uint32_t* type,
                                     uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags,
                                     uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadField(tagSRVTAV* tav, const tagTAVID* id, char* name, uint32_t* type,
                                 uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags,
                                 uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_WriteField(tagSRVTAV* tav, const tagTAVID* id, const tagTAVCHARA* character,
                                  uint32_t flags, uint32_t* version, char* error);
/* Pairs of texts, a picture and an example, as many as fit. */
SRV_EXPORT int32_t Srv_GetFieldPictures(tagSRVTAV* tav, uint32_t type, char* buffer, uint32_t size,
                                        uint32_t* used, uint32_t* version, char* error);

/* Paragraph styles. */

SRV_EXPORT int32_t Srv_AddParaStyle(tagSRVTAV* tav, const char* name, const tagTAVSTYLE* style,
                                    const tagTAVPARA* para, const tagTAVCHARA* character,
                                    const tagTAVID* wanted, tagTAVID* id, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadParaStyleName(tagSRVTAV* tav, const char* name, tagTAVID* id, tagTAVSTYLE* style,
                                         tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version,
                                         char* error);
SRV_EXPORT int32_t Srv_ReadParaStyle(tagSRVTAV* tav, const tagTAVID* id, char* name, tagTAVSTYLE* style,
                                     tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version,
                                     char* error);
SRV_EXPORT int32_t Srv_WriteParaStyle(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style,
                                      const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* version,
                                      char* error);

/* Highlighters, character styles and link styles. */

SRV_EXPORT int32_t Srv_AddStyle(tagSRVTAV* tav, uint32_t kind, const char* name, const tagTAVCHARA* character,
                                const tagTAVID* wanted, tagTAVID* id, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadStyleName(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id,
                                     tagTAVCHARA* character, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ReadStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, char* name,
                                 tagTAVCHARA* character, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_WriteStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id,
                                  const tagTAVCHARA* character, uint32_t* version, char* error);

/* Groups, bookmarks and destinations. */

SRV_EXPORT int32_t Srv_AddItem(tagSRVTAV* tav, uint32_t kind, const char* name, const tagTAVID* wanted,
                               tagTAVID* id, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetItemID(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id,
                                 uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetItemName(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, char* name,
                                   uint32_t* version, char* error);

/* Every kind of named item. */

/* `id` receives the ID of the item that is gone. */
SRV_EXPORT int32_t Srv_RemoveItem(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id,
                                  uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_RenameItem(tagSRVTAV* tav, uint32_t kind, const char* oldName, const char* newName,
                                  uint32_t* version, char* error);
/* Delivers the names that match `pattern`, from the first name at or after `start` in the given direction,
   preceded by up to `before` names that stand before it. 2 when there is no name. TAV_CHANGED when others
   have saved since the first name was delivered: the client forgets the names and asks again. */
SRV_EXPORT int32_t Srv_Iterate(tagSRVTAV* tav, uint32_t kind, const char* scope, const char* pattern,
                               const char* start, uint32_t before, int32_t forward, SrvNameProc proc,
                               void* user, uint32_t* version, char* error);
/* The first record of the page that holds the bookmark or destination. `missing` is nonzero when none of the
   page does; 5 when no record of the infobase does. */
SRV_EXPORT int32_t Srv_Find(tagSRVPAGE* page, uint32_t kind, const tagTAVID* id, uint32_t* index,
                            int32_t* missing, uint32_t* version, char* error);

/* Objects. */

/* `wanted` is not used. */
SRV_EXPORT int32_t Srv_CreateObject(tagSRVTAV* tav, const char* className, const char* name,
                                    const tagTAVID* wanted, tagTAVID* id, tagSRVOBJECT** object,
                                    uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_DestroyObject(tagSRVTAV* tav, const char* className, const char* name,
                                     uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_RenameObject(tagSRVTAV* tav, const char* className, const char* oldName,
                                    const char* newName, uint32_t* version, char* error);
/* Access: 1 reads, 2 writes new content. */
SRV_EXPORT int32_t Srv_OpenObject(tagSRVTAV* tav, const tagTAVID* id, uint32_t access, uint32_t* size,
                                  tagSRVOBJECT** object, uint32_t* version, char* error);
/* Frees the handle in every case. With `keep` 0, after a failed write and when closing fails, an existing
   object keeps its old content and a new one is not created. */
SRV_EXPORT int32_t Srv_CloseObject(tagSRVOBJECT* object, int32_t keep, char* error);
SRV_EXPORT int32_t Srv_ReadObject(tagSRVOBJECT* object, void* buffer, uint32_t count, uint32_t offset,
                                  uint32_t* read, uint32_t* version, char* error);
/* Appends. */
SRV_EXPORT int32_t Srv_WriteObject(tagSRVOBJECT* object, const void* bytes, uint32_t count, uint32_t* version,
                                   char* error);
SRV_EXPORT int32_t Srv_GetObjectID(tagSRVTAV* tav, const char* className, const char* name, tagTAVID* id,
                                   uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetObjectName(tagSRVTAV* tav, const tagTAVID* id, char* className, char* name,
                                     uint32_t* version, char* error);

/* Properties. Type 0 belongs to the infobase, whatever `owner` says, type 1 to the object with that ID. */

SRV_EXPORT int32_t Srv_RemoveProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                                      uint32_t* version, char* error);
/* Hands the whole value over in one call of `proc`. */
SRV_EXPORT int32_t Srv_ReadProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                                    SrvPropertyProc proc, void* user, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_WriteProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                                     const void* value, uint32_t size, uint32_t* version, char* error);

/* Binders: a query and the pages that show its results. */

/* `pages` receives one handle for each description. */
SRV_EXPORT int32_t Srv_CreateBinder(tagSRVTAV* tav, const char* query, uint32_t pageCount,
                                    const char* const* descriptions, SrvPageEventProc proc, void* user,
                                    tagSRVPAGE** pages, tagSRVBINDER** binder, uint32_t* version,
                                    char* error);
SRV_EXPORT void Srv_DestroyBinder(tagSRVBINDER* binder);
SRV_EXPORT int32_t Srv_ChangeQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                                   uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ChangeQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags,
                                     TavQueryProc proc, void* user, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_EnumQueryMap(tagSRVBINDER* binder, TavQueryMapProc proc, void* user, uint32_t* version,
                                    char* error);
/* A query that is evaluated text by text, each within its call, and applied when it ends. */
SRV_EXPORT int32_t Srv_BeginAsyncQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                                       uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_BeginAsyncQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags,
                                         TavQueryProc proc, void* user, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_UpdateAsyncQuery(tagSRVBINDER* binder, const char* query, uint32_t* version,
                                        char* error);
SRV_EXPORT int32_t Srv_EndAsyncQuery(tagSRVBINDER* binder, int32_t cancel, uint32_t* version, char* error);

/* Pages. Records are counted from 0. A search gives an index and a flag: 0 the record is there, negative it
   would follow that record, positive it would come before it. */

SRV_EXPORT int32_t Srv_AddPage(tagSRVBINDER* binder, const char* description, tagSRVPAGE** page,
                               uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_ChangePage(tagSRVPAGE* page, const char* description, uint32_t* version, char* error);
/* The same for a client who may not want to wait until the page is sorted. */
SRV_EXPORT int32_t Srv_ChangePageEx(tagSRVPAGE* page, const char* description, TavQueryProc proc, void* user,
                                    uint32_t* version, char* error);
/* The handle is freed only on success. */
SRV_EXPORT int32_t Srv_RemovePage(tagSRVPAGE* page, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetPageDescription(tagSRVPAGE* page, char* buffer, uint32_t size, uint32_t* version,
                                          char* error);
/* The record at an ordinal, from 1, of a list: 0 the partition, 1 its hits, 2 the hits, 3 the partition's
   hits seen through the hits. */
SRV_EXPORT int32_t Srv_FindLocation(tagSRVPAGE* page, uint32_t list, uint32_t ordinal, uint32_t* index,
                                    int32_t* flag, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetRecordID(tagSRVPAGE* page, uint32_t index, tagTAVID* id, uint32_t* version,
                                   char* error);
SRV_EXPORT int32_t Srv_FindRecordByID(tagSRVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag,
                                      uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_MapRecord(tagSRVPAGE* page, uint32_t index, tagSRVPAGE* other, uint32_t* otherIndex,
                                 int32_t* flag, uint32_t* version, char* error);
/* Index 0xFFFFFFFF is the root of the contents. */
SRV_EXPORT int32_t Srv_AddChildren(tagSRVPAGE* page, uint32_t index, uint32_t depth, uint32_t* version,
                                   char* error);
SRV_EXPORT int32_t Srv_RemoveChildren(tagSRVPAGE* page, uint32_t index, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_TagChildren(tagSRVPAGE* page, uint32_t index, int32_t tag, uint32_t* version,
                                   char* error);
SRV_EXPORT int32_t Srv_TagRecord(tagSRVPAGE* page, int32_t tag, uint32_t first, uint32_t count,
                                 uint32_t* version, char* error);
/* `flags` is not used. */
SRV_EXPORT int32_t Srv_ReadPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t flags,
                                       SrvRecordTextProc proc, void* user, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_LockPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t* version,
                                       char* error);
SRV_EXPORT int32_t Srv_GetCount(tagSRVPAGE* page, tagTAVCOUNT* count, uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetLocation(tagSRVPAGE* page, uint32_t index, tagTAVLOCATION* location,
                                   uint32_t* version, char* error);
/* The headings above a record, from the top. */
SRV_EXPORT int32_t Srv_EnumParents(tagSRVPAGE* page, const tagTAVID* record, TavParentProc proc, void* user,
                                   uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_GetPagePartition(tagSRVPAGE* page, tagTAVID* partition, uint32_t* version,
                                        char* error);
SRV_EXPORT int32_t Srv_GetPagePartitionRange(tagSRVPAGE* page, const tagTAVID* record, uint32_t* first,
                                             uint32_t* count, uint32_t* version, char* error);

/* Records. `page` is the page in which the client makes the change, or null. */

/* A new record behind the record `after`. 4 when `wanted` is taken. */
SRV_EXPORT int32_t Srv_CreateRecord(tagSRVTAV* tav, tagSRVPAGE* page, const tagTAVID* after,
                                    const tagTAVID* wanted, uint32_t* index, tagSRVRECORD** record,
                                    uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_DestroyRecord(tagSRVTAV* tav, tagSRVPAGE* page, const tagTAVID* id, uint32_t* version,
                                     char* error);
/* What is written replaces the record's whole text. */
SRV_EXPORT int32_t Srv_OpenRecord(tagSRVTAV* tav, tagSRVPAGE* page, const tagTAVID* id, tagSRVRECORD** record,
                                  uint32_t* version, char* error);
/* Frees the handle in every case. `id` asks for an ID of a new record and receives the record's. With `keep`
   0, after a failed write and when closing fails, an existing record keeps its old text and a new one is not
   created. */
SRV_EXPORT int32_t Srv_CloseRecord(tagSRVRECORD* record, const tagTAVID* level, tagTAVID* id, int32_t keep,
                                   char* error);
SRV_EXPORT int32_t Srv_WriteRecord(tagSRVRECORD* record, const void* bytes, uint32_t count, uint32_t* version,
                                   char* error);
/* `recordVersion` is the number of the record's last change. */
SRV_EXPORT int32_t Srv_GetRecordVersion(tagSRVPAGE* page, const tagTAVID* id, uint32_t* recordVersion,
                                        uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_LogRecord(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, uint32_t* version,
                                 char* error);
/* `kind` is not used. */
SRV_EXPORT int32_t Srv_LogPageRecords(tagSRVPAGE* page, uint32_t kind, uint32_t first, uint32_t count,
                                      uint32_t* version, char* error);

/* What the current engine exports besides. Nobody binds these by name. */

SRV_EXPORT int32_t Srv_CommitEx(tagSRVTAV* tav, TavProgressProc progress, void* user, uint32_t reserved,
                                uint32_t* version, char* error);
SRV_EXPORT int32_t Srv_SetReportFunc(void (*report)(const char* text));
SRV_EXPORT void* Srv_GetClientParam(tagSRVTAV* tav);
SRV_EXPORT void Srv_DumpTav(void);

#ifdef __cplusplus
}
#endif

/* The table in which a library's entry points are bound, in this order: X(name) for each. */

/* clang-format off */
#define SRV_REQUIRED(X)                                                                                 \
  X(Srv_GetServerVersion) X(Srv_Initialize) X(Srv_Terminate) X(Srv_CreateSession) X(Srv_DestroySession) \
  X(Srv_EnumInfobasesOnVolume) X(Srv_EnumLanguageModules) X(Srv_GetLanguageModuleInfo)                  \
  X(Srv_ValidateSession) X(Srv_DumpSession) X(Srv_GetFullServerName) X(Srv_GetFileVersion)              \
  X(Srv_CreateInfobase) X(Srv_DestroyInfobase) X(Srv_OpenInfobase) X(Srv_CloseInfobase)                 \
  X(Srv_RefreshInfobase) X(Srv_Commit) X(Srv_Rollback) X(Srv_UpdateIndex) X(Srv_ChangePassPhrase)       \
  X(Srv_Confirm) X(Srv_Optimize) X(Srv_GetOptions) X(Srv_Validate) X(Srv_Dump)                          \
  X(Srv_ProcessInfobasePassPhrase) X(Srv_ValidateInfobasePassPhrase) X(Srv_SetRightsManagerData)        \
  X(Srv_GetRightsManagerData) X(Srv_GetInfo) X(Srv_SetInfo) X(Srv_GetControlFilePaths)                  \
  X(Srv_SetControlFilePaths) X(Srv_ReconcileShadow) X(Srv_ReconcileRecord)                              \
  X(Srv_AddLevel) X(Srv_ReadLevelName) X(Srv_ReadLevelDepth) X(Srv_ReadLevel) X(Srv_WriteLevel)         \
  X(Srv_AddField) X(Srv_ReadFieldName) X(Srv_ReadField) X(Srv_WriteField) X(Srv_GetFieldPictures)       \
  X(Srv_AddParaStyle) X(Srv_ReadParaStyleName) X(Srv_ReadParaStyle) X(Srv_WriteParaStyle)               \
  X(Srv_AddItem) X(Srv_GetItemID) X(Srv_GetItemName) X(Srv_RemoveItem) X(Srv_RenameItem) X(Srv_Iterate) \
  X(Srv_Find) X(Srv_AddStyle) X(Srv_ReadStyleName) X(Srv_ReadStyle) X(Srv_WriteStyle)                   \
  X(Srv_CreateObject) X(Srv_DestroyObject) X(Srv_RenameObject) X(Srv_OpenObject) X(Srv_CloseObject)     \
  X(Srv_ReadObject) X(Srv_WriteObject) X(Srv_GetObjectID) X(Srv_GetObjectName) X(Srv_RemoveProperty)    \
  X(Srv_ReadProperty) X(Srv_WriteProperty)                                                              \
  X(Srv_CreateBinder) X(Srv_ChangePage) X(Srv_AddPage) X(Srv_RemovePage) X(Srv_ChangeQuery)             \
  X(Srv_EnumQueryMap) X(Srv_DestroyBinder) X(Srv_GetPageDescription) X(Srv_FindLocation)                \
  X(Srv_GetRecordID) X(Srv_FindRecordByID) X(Srv_MapRecord) X(Srv_AddChildren) X(Srv_RemoveChildren)    \
  X(Srv_TagChildren) X(Srv_ReadPageRecords) X(Srv_LockPageRecords) X(Srv_GetCount) X(Srv_GetLocation)   \
  X(Srv_EnumParents) X(Srv_TagRecord) X(Srv_GetPagePartition) X(Srv_GetPagePartitionRange)              \
  X(Srv_BeginAsyncQuery) X(Srv_UpdateAsyncQuery) X(Srv_EndAsyncQuery)                                   \
  X(Srv_CreateRecord) X(Srv_DestroyRecord) X(Srv_OpenRecord) X(Srv_CloseRecord) X(Srv_WriteRecord)      \
  X(Srv_GetRecordVersion) X(Srv_LogRecord) X(Srv_LogPageRecords)

/* A library may lack these. */
#define SRV_OPTIONAL(X)                                                                                 \
  X(Srv_SetContentSession) X(Srv_OpenInfobaseEx) X(Srv_BeginAsyncQueryEx) X(Srv_ChangeQueryEx)          \
  X(Srv_MemoryUsage) X(Srv_SetWaitProc) X(Srv_RefreshInfobaseEx) X(Srv_ChangePageEx)
/* clang-format on */

#ifdef __cplusplus
#define SRV_MEMBER(name) decltype(&::name) name;
#else
#define SRV_MEMBER(name) __typeof__(&name) name;
#endif
typedef struct SrvTable {
  SRV_REQUIRED(SRV_MEMBER)
  SRV_OPTIONAL(SRV_MEMBER)
} SrvTable;
#undef SRV_MEMBER

#ifdef __cplusplus
static_assert(sizeof(tagBRIXASRVINFO) == 1352 && sizeof(tagTAVSECURE_PASSBLK) == 66);
static_assert(sizeof(SrvTable) == (107 + 8) * sizeof(void*));
#endif

#endif
