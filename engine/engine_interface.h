/* The functions that an engine exports.

   The plug-in through which the manager uses the engines exports the same functions. They are loaded by name.
   A function that can fail returns 0 or a result code (common/result_codes.h). If it fails, it also writes a
   message to `error`, a buffer of SRV_ERROR_SIZE bytes. `changeVersion` receives a number that changes
   whenever the infobase has changed. It may be null. Neither functions nor callbacks may throw exceptions.

   Unless stated otherwise, callbacks that return a number return nonzero to continue and 0 to stop. Strings
   are Windows-1252 and end with a zero byte. Names have at most 127 characters. */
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
  /* Only Srv_Iterate accepts the following kinds. Its parameter `scope` specifies which list is meant. */
  SRV_FIELD_TERMS = 4097,       /* words or values in a field; scope: name of the field */
  SRV_WORDS = 4098,             /* all indexed words */
  SRV_OBJECTS = 4099,           /* objects of a class; scope: name of the class */
  SRV_HIGHLIGHTER_TERMS = 4100, /* words that are marked with a highlighter; scope: its name */
  SRV_PROPERTIES = 4101,        /* scope: "%u %u:%u:%u:%u", which is the type of the owner and the four parts
                                   of its ID */
  SRV_CHILDREN = 4102,          /* headings below another one; scope: path of that heading, or empty for the
                                   top level */
  SRV_HEADINGS = 4103           /* headings of a level; scope: name of the level */
};

/* Flags for a name that Srv_Iterate returns. */
enum {
  SRV_NAME_AT_START = 1, /* this is the first name at or after the start position */
  SRV_NAME_FIRST = 2,    /* this is the first name of the list */
  SRV_NAME_LAST = 4      /* this is the last name of the list */
};

/* Handles. A handle is valid until it is closed or destroyed. */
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
  tagTAVID defaultPartition; /* the level by which queries group their results; zero if there is none */
  char locator[512];
  char masterLocator[512]; /* empty if the infobase isn't a shadow */
  char revisionDate[128];
  uint32_t isWriteable;
  uint32_t isReconcileNeeded; /* 0, 1 or TAV_MASTER_IS_OLDER */
  uint32_t isBound;           /* always 0 */
  uint32_t isOpenedAsOwner;
  uint32_t isRightsManaged;
  char localeName[128]; /* file name of the language module */
  uint32_t locale;
  uint32_t codePage;
} tagBRIXASRVINFO;

/* Tells the rights server who is opening an infobase. If `kind` is 3, `session` is the session in which the
   collection file is open. */
typedef struct tagRMOPT {
  uint32_t kind;
  tagSRVSESSION* session;
} tagRMOPT;

/* The salted digest of a pass phrase. */
typedef struct tagTAVSECURE_PASSBLK {
  uint8_t bytes[66];
} tagTAVSECURE_PASSBLK;

/* Callbacks. `user` is the value that was passed together with the callback. */

typedef void (*SrvSessionProc)(void* user, void* pointer, uint32_t value, int32_t number);
typedef void (*SrvInfobaseProc)(void* user, tagSRVTAV* tav);
typedef void (*SrvModuleProc)(void* user, const char* name);
/* Called if the master of a shadow isn't at `path`, or if the file there is a different infobase. To try
   another path, the callback writes it to `path`, a buffer of TAV_PATH_SIZE bytes, and returns 0. To give up,
   it returns any other value. `attempt` is 0 for the first call. `text` and `secondText` are null. */
typedef int32_t (*SrvLocateProc)(void* user, const tagTAVID* master, const char* text, uint32_t attempt,
                                 char* path, const char* secondText);
typedef int32_t (*SrvNameProc)(void* user, uint32_t flags, const char* name);
typedef void (*SrvPropertyProc)(void* user, const tagTAVID* owner, uint32_t type, const char* name,
                                const void* value, uint32_t size);
typedef void (*SrvPageEventProc)(void* user, tagSRVPAGE* page, uint32_t event, uint32_t first,
                                 uint32_t count);
/* Receives the next part of a record's stored text. */
typedef int32_t (*SrvRecordTextProc)(void* user, const tagTAVID* record, const void* bytes, uint32_t count);

#define SRV_EXPORT __attribute__((visibility("default")))

/* The library. Call Srv_Terminate as often as Srv_Initialize. */

SRV_EXPORT uint32_t Srv_GetServerVersion(void);
SRV_EXPORT int32_t Srv_Initialize(uint32_t locale, char* error);
SRV_EXPORT void Srv_Terminate(void);
/* Writes the full name of the server to `name`, a buffer of TAV_NAME_SIZE bytes, if this library is
   responsible for the locator. Otherwise, returns TAV_NOT_FOUND. */
SRV_EXPORT int32_t Srv_GetFullServerName(const char* locator, char* name, char* error);
SRV_EXPORT void Srv_MemoryUsage(uint32_t first, uint32_t second);
/* See Tav_SetWaitProc. */
SRV_EXPORT void Srv_SetWaitProc(TavWaitProc proc, void* user);

/* Sessions. */

SRV_EXPORT int32_t Srv_CreateSession(const char* server, SrvSessionProc proc, void* user,
                                     tagSRVSESSION** session, char* error);
/* Closes the session's infobases without saving them. */
SRV_EXPORT void Srv_DestroySession(tagSRVSESSION* session);
SRV_EXPORT int32_t Srv_ValidateSession(tagSRVSESSION* session);
SRV_EXPORT void Srv_DumpSession(tagSRVSESSION* session);
SRV_EXPORT void Srv_SetContentSession(tagSRVSESSION* session);
/* Calls `proc` for each open infobase of the session that has a file on the same volume as `path`. */
SRV_EXPORT int32_t Srv_EnumInfobasesOnVolume(tagSRVSESSION* session, const char* path, SrvInfobaseProc proc,
                                             void* user, char* error);
SRV_EXPORT int32_t Srv_EnumLanguageModules(tagSRVSESSION* session, SrvModuleProc proc, void* user,
                                           char* error);
/* `file` receives the path of the module's file, and must have TAV_PATH_SIZE bytes. */
SRV_EXPORT int32_t Srv_GetLanguageModuleInfo(tagSRVSESSION* session, const char* module, char* file,
                                             uint32_t* locale, uint32_t* codePage, char* error);
/* Returns 1024 if the file has the current format. If this library can't read the file, returns 0 and a
   message. */
SRV_EXPORT uint32_t Srv_GetFileVersion(tagSRVSESSION* session, const char* locator, char* error);

/* Infobases. `client` is any value, which Srv_GetClientParam later returns. `rights` receives one bit for
   each right of the user (see TAV_RIGHT_WRITE in manager/tav.h). */

SRV_EXPORT int32_t Srv_CreateInfobase(tagSRVSESSION* session, const char* locator, tagSRVTAV* master,
                                      const tagTAVCREATEOPTIONSA* options, void* client, uint32_t* rights,
                                      tagSRVTAV** infobaseHandle, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_DestroyInfobase(tagSRVSESSION* session, const char* locator, char* error);
SRV_EXPORT int32_t Srv_OpenInfobase(tagSRVSESSION* session, const char* locator,
                                    const tagTAVOPENOPTIONSA* options, void* client, SrvLocateProc locate,
                                    void* user, uint32_t* rights, tagSRVTAV** infobaseHandle,
                                    uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_OpenInfobaseEx(tagSRVSESSION* session, const char* locator,
                                      const tagTAVOPENOPTIONSA* options, void* client, SrvLocateProc locate,
                                      void* user, uint32_t* rights, tagSRVTAV** infobaseHandle,
                                      const tagRMOPT* rightsOptions, uint32_t* changeVersion, char* error);
/* Closes the infobase. Unsaved changes are lost. */
SRV_EXPORT void Srv_CloseInfobase(tagSRVTAV* infobaseHandle);
/* Loads the changes that others have saved, and repeats all queries. */
SRV_EXPORT int32_t Srv_RefreshInfobase(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error);
/* Does the same, and calls `proc` while it repeats the queries, so that the client can cancel this. */
SRV_EXPORT int32_t Srv_RefreshInfobaseEx(tagSRVTAV* infobaseHandle, TavQueryProc proc, void* user,
                                         uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_Commit(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user,
                              uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_Rollback(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_UpdateIndex(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user,
                                   uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ChangePassPhrase(tagSRVTAV* infobaseHandle, const char* oldPhrase,
                                        const char* newPhrase, uint32_t* changeVersion, char* error);
/* Checks the stored data of the infobase. If `fast` is nonzero, checks only whether all pages can be read. */
SRV_EXPORT int32_t Srv_Confirm(tagSRVTAV* infobaseHandle, int32_t fast, TavProgressProc progress, void* user,
                               uint32_t* changeVersion, char* error);
/* Writes an optimized copy of the infobase to `path`. */
SRV_EXPORT int32_t Srv_Optimize(tagSRVTAV* infobaseHandle, const char* path,
                                const tagTAVOPTIMIZEOPTIONSA* options, TavProgressProc progress, void* user,
                                uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetOptions(tagSRVTAV* infobaseHandle, tagTAVCREATEOPTIONSA* create,
                                  tagTAVOPENOPTIONSA* open, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_Validate(tagSRVTAV* infobaseHandle);
SRV_EXPORT void Srv_Dump(tagSRVTAV* infobaseHandle);
SRV_EXPORT int32_t Srv_GetInfo(tagSRVTAV* infobaseHandle, tagBRIXASRVINFO* info, uint32_t* changeVersion,
                               char* error);
/* Sets the level by which queries group their results. If it is null, results are no longer grouped. */
SRV_EXPORT int32_t Srv_SetInfo(tagSRVTAV* infobaseHandle, const tagTAVID* defaultPartition,
                               uint32_t* changeVersion, char* error);
/* Both buffers must have TAV_PATH_SIZE bytes. */
SRV_EXPORT int32_t Srv_GetControlFilePaths(tagSRVTAV* infobaseHandle, char* logPath, char* lockPath,
                                           uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_SetControlFilePaths(tagSRVTAV* infobaseHandle, const char* logPath,
                                           const char* lockPath, uint32_t* changeVersion, char* error);
/* Returns 0 on success, 1 on failure, and 2 if the pass phrase is empty. */
SRV_EXPORT int32_t Srv_ProcessInfobasePassPhrase(tagSRVTAV* infobaseHandle, const char* passPhrase,
                                                 tagTAVSECURE_PASSBLK* block, char* error);
/* Returns nonzero if `block` was created from this pass phrase. Otherwise, and after any error, returns 0. */
SRV_EXPORT int32_t Srv_ValidateInfobasePassPhrase(tagSRVTAV* infobaseHandle, const char* passPhrase,
                                                  const tagTAVSECURE_PASSBLK* block, char* error);
/* These functions store data for the rights server in the infobase, and return it. `name` has 16 bytes, and
   `data` has 48. */
SRV_EXPORT int32_t Srv_SetRightsManagerData(tagSRVTAV* infobaseHandle, const char* name, const void* data,
                                            uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetRightsManagerData(tagSRVTAV* infobaseHandle, char* name, void* data,
                                            uint32_t* changeVersion, char* error);
/* Adapts a shadow to the current edition of its master. If `kind` is 0, texts that were changed in both of
   them aren't merged. */
SRV_EXPORT int32_t Srv_ReconcileShadow(tagSRVTAV* infobaseHandle, uint32_t kind, uint32_t options,
                                       TavProgressProc progress, void* user, uint32_t* changeVersion,
                                       char* error);
SRV_EXPORT int32_t Srv_ReconcileRecord(tagSRVPAGE* page, uint32_t kind, uint32_t options, uint32_t index,
                                       uintptr_t unused1, uintptr_t unused2, uintptr_t unused3,
                                       uint32_t* changeVersion, char* error);

/* Levels. The caller must set the sizes of the format structures. `wanted` requests an ID for a new item, and
   may be null. */

/* Adds a level directly above the level `before`, at the depth that this level had until now. */
SRV_EXPORT int32_t Srv_AddLevel(tagSRVTAV* infobaseHandle, const char* name, const char* before,
                                const tagTAVSTYLE* style, const tagTAVPARA* para,
                                const tagTAVCHARA* character, const tagTAVID* wanted, tagTAVID* id,
                                uint32_t* depth, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadLevelName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id,
                                     uint32_t* depth, tagTAVSTYLE* style, tagTAVPARA* para,
                                     tagTAVCHARA* character, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadLevelDepth(tagSRVTAV* infobaseHandle, uint32_t depth, char* name, tagTAVID* id,
                                      tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                                      uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* depth,
                                 tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                                 uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_WriteLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                                  const tagTAVPARA* para, const tagTAVCHARA* character,
                                  uint32_t* changeVersion, char* error);

/* Fields. Their types are 1 text, 2 integer, 3 decimal number, 4 date, 5 time. */

SRV_EXPORT int32_t Srv_AddField(tagSRVTAV* infobaseHandle, const char* name, uint32_t type,
                                uint32_t indexOptions, const tagTAVCHARA* character, uint32_t flags,
                                const tagTAVID* wanted, tagTAVID* id, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadFieldName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id,
                                     uint32_t* type, uint32_t* indexOptions, tagTAVCHARA* character,
                                     uint32_t* flags, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadField(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* type,
                                 uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags,
                                 uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_WriteField(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVCHARA* character,
                                  uint32_t flags, uint32_t* changeVersion, char* error);
/* Returns the formats ("pictures") for values of this type, each followed by an example, until the buffer is
   full. `used` receives the number of bytes. */
SRV_EXPORT int32_t Srv_GetFieldPictures(tagSRVTAV* infobaseHandle, uint32_t type, char* buffer, uint32_t size,
                                        uint32_t* used, uint32_t* changeVersion, char* error);

/* Paragraph styles. */

SRV_EXPORT int32_t Srv_AddParaStyle(tagSRVTAV* infobaseHandle, const char* name, const tagTAVSTYLE* style,
                                    const tagTAVPARA* para, const tagTAVCHARA* character,
                                    const tagTAVID* wanted, tagTAVID* id, uint32_t* changeVersion,
                                    char* error);
SRV_EXPORT int32_t Srv_ReadParaStyleName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id,
                                         tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                                         uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name,
                                     tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                                     uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_WriteParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                                      const tagTAVPARA* para, const tagTAVCHARA* character,
                                      uint32_t* changeVersion, char* error);

/* Highlighters, character styles and link styles. */

SRV_EXPORT int32_t Srv_AddStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name,
                                const tagTAVCHARA* character, const tagTAVID* wanted, tagTAVID* id,
                                uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadStyleName(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                                     tagTAVCHARA* character, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ReadStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, char* name,
                                 tagTAVCHARA* character, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_WriteStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id,
                                  const tagTAVCHARA* character, uint32_t* changeVersion, char* error);

/* Groups, bookmarks and destinations. */

SRV_EXPORT int32_t Srv_AddItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name,
                               const tagTAVID* wanted, tagTAVID* id, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetItemID(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                                 uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetItemName(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, char* name,
                                   uint32_t* changeVersion, char* error);

/* All kinds of named items. */

/* `id` receives the ID of the removed item. */
SRV_EXPORT int32_t Srv_RemoveItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                                  uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_RenameItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* oldName,
                                  const char* newName, uint32_t* changeVersion, char* error);
/* Passes the names that match `pattern` to `proc`. The list begins with the first name at or after `start`
   and continues in the given direction. If `before` isn't 0, up to this many of the preceding names are
   passed first. Returns TAV_END_OF_DATA if there is no name. Returns TAV_CHANGED if others have saved the
   infobase after the first name was passed. The client must then discard all names and call this function
   again. */
SRV_EXPORT int32_t Srv_Iterate(tagSRVTAV* infobaseHandle, uint32_t kind, const char* scope,
                               const char* pattern, const char* start, uint32_t before, int32_t forward,
                               SrvNameProc proc, void* user, uint32_t* changeVersion, char* error);
/* Finds the first record in the page that contains the bookmark or destination. `missing` is set to nonzero
   if no record in the page contains it. Returns TAV_NOT_FOUND if no record in the infobase contains it. */
SRV_EXPORT int32_t Srv_Find(tagSRVPAGE* page, uint32_t kind, const tagTAVID* id, uint32_t* index,
                            int32_t* missing, uint32_t* changeVersion, char* error);

/* Objects. */

/* `wanted` is ignored. */
SRV_EXPORT int32_t Srv_CreateObject(tagSRVTAV* infobaseHandle, const char* className, const char* name,
                                    const tagTAVID* wanted, tagTAVID* id, tagSRVOBJECT** object,
                                    uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_DestroyObject(tagSRVTAV* infobaseHandle, const char* className, const char* name,
                                     uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_RenameObject(tagSRVTAV* infobaseHandle, const char* className, const char* oldName,
                                    const char* newName, uint32_t* changeVersion, char* error);
/* `access` is 1 to read the object, and 2 to write new content. */
SRV_EXPORT int32_t Srv_OpenObject(tagSRVTAV* infobaseHandle, const tagTAVID* id, uint32_t access,
                                  uint32_t* size, tagSRVOBJECT** object, uint32_t* changeVersion,
                                  char* error);
/* The handle becomes invalid even if this function fails. If `keep` is 0, or if writing or closing has
   failed, an existing object keeps its old content, and a new object isn't created. */
SRV_EXPORT int32_t Srv_CloseObject(tagSRVOBJECT* object, int32_t keep, char* error);
SRV_EXPORT int32_t Srv_ReadObject(tagSRVOBJECT* object, void* buffer, uint32_t count, uint32_t offset,
                                  uint32_t* read, uint32_t* changeVersion, char* error);
/* Appends bytes to the content. */
SRV_EXPORT int32_t Srv_WriteObject(tagSRVOBJECT* object, const void* bytes, uint32_t count,
                                   uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetObjectID(tagSRVTAV* infobaseHandle, const char* className, const char* name,
                                   tagTAVID* id, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetObjectName(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* className,
                                     char* name, uint32_t* changeVersion, char* error);

/* Properties. If `type` is 0, they belong to the infobase, and `owner` is ignored. If it is 1, they belong to
   the object whose ID is `owner`. */

SRV_EXPORT int32_t Srv_RemoveProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type,
                                      const char* name, uint32_t* changeVersion, char* error);
/* Passes the whole value to `proc` in a single call. */
SRV_EXPORT int32_t Srv_ReadProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type,
                                    const char* name, SrvPropertyProc proc, void* user,
                                    uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_WriteProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type,
                                     const char* name, const void* value, uint32_t size,
                                     uint32_t* changeVersion, char* error);

/* Binders: a query and the pages that show its results. */

/* `pages` receives one handle for each description. */
SRV_EXPORT int32_t Srv_CreateBinder(tagSRVTAV* infobaseHandle, const char* query, uint32_t pageCount,
                                    const char* const* descriptions, SrvPageEventProc proc, void* user,
                                    tagSRVPAGE** pages, tagSRVBINDER** binder, uint32_t* changeVersion,
                                    char* error);
SRV_EXPORT void Srv_DestroyBinder(tagSRVBINDER* binder);
SRV_EXPORT int32_t Srv_ChangeQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                                   uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ChangeQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags,
                                     TavQueryProc proc, void* user, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_EnumQueryMap(tagSRVBINDER* binder, TavQueryMapProc proc, void* user,
                                    uint32_t* changeVersion, char* error);
/* Queries whose text is still changing, for example while the user is typing. Each text is evaluated during
   the call that passes it. The pages only show the result after the query has ended. */
SRV_EXPORT int32_t Srv_BeginAsyncQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                                       uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_BeginAsyncQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags,
                                         TavQueryProc proc, void* user, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_UpdateAsyncQuery(tagSRVBINDER* binder, const char* query, uint32_t* changeVersion,
                                        char* error);
SRV_EXPORT int32_t Srv_EndAsyncQuery(tagSRVBINDER* binder, int32_t cancel, uint32_t* changeVersion,
                                     char* error);

/* Pages. Their records are numbered from 0. Functions that search for a record return an index and a flag.
   The flag is 0 if the record is at this index. It is negative if the record would come after the one at this
   index, and positive if it would come before it. */

SRV_EXPORT int32_t Srv_AddPage(tagSRVBINDER* binder, const char* description, tagSRVPAGE** page,
                               uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_ChangePage(tagSRVPAGE* page, const char* description, uint32_t* changeVersion,
                                  char* error);
/* Does the same, and calls `proc` while it sorts the page, so that the client can cancel this. */
SRV_EXPORT int32_t Srv_ChangePageEx(tagSRVPAGE* page, const char* description, TavQueryProc proc, void* user,
                                    uint32_t* changeVersion, char* error);
/* The handle becomes invalid only if the call succeeds. */
SRV_EXPORT int32_t Srv_RemovePage(tagSRVPAGE* page, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetPageDescription(tagSRVPAGE* page, char* buffer, uint32_t size,
                                          uint32_t* changeVersion, char* error);
/* Finds a record by its position in a list, counted from 1. `list` is 0 for the page's partitions, 1 for the
   partitions with hits, 2 for the hits, and 3 for the first hit in each partition with hits. */
SRV_EXPORT int32_t Srv_FindLocation(tagSRVPAGE* page, uint32_t list, uint32_t ordinal, uint32_t* index,
                                    int32_t* flag, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetRecordID(tagSRVPAGE* page, uint32_t index, tagTAVID* id, uint32_t* changeVersion,
                                   char* error);
SRV_EXPORT int32_t Srv_FindRecordByID(tagSRVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag,
                                      uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_MapRecord(tagSRVPAGE* page, uint32_t index, tagSRVPAGE* other, uint32_t* otherIndex,
                                 int32_t* flag, uint32_t* changeVersion, char* error);
/* The index 0xFFFFFFFF is the root of the table of contents. */
SRV_EXPORT int32_t Srv_AddChildren(tagSRVPAGE* page, uint32_t index, uint32_t depth, uint32_t* changeVersion,
                                   char* error);
SRV_EXPORT int32_t Srv_RemoveChildren(tagSRVPAGE* page, uint32_t index, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_TagChildren(tagSRVPAGE* page, uint32_t index, int32_t tag, uint32_t* changeVersion,
                                   char* error);
SRV_EXPORT int32_t Srv_TagRecord(tagSRVPAGE* page, int32_t tag, uint32_t first, uint32_t count,
                                 uint32_t* changeVersion, char* error);
/* `flags` is ignored. */
SRV_EXPORT int32_t Srv_ReadPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t flags,
                                       SrvRecordTextProc proc, void* user, uint32_t* changeVersion,
                                       char* error);
SRV_EXPORT int32_t Srv_LockPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count,
                                       uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetCount(tagSRVPAGE* page, tagTAVCOUNT* count, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetLocation(tagSRVPAGE* page, uint32_t index, tagTAVLOCATION* location,
                                   uint32_t* changeVersion, char* error);
/* Calls `proc` for each heading above a record, beginning with the highest one. */
SRV_EXPORT int32_t Srv_EnumParents(tagSRVPAGE* page, const tagTAVID* record, TavParentProc proc, void* user,
                                   uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_GetPagePartition(tagSRVPAGE* page, tagTAVID* partition, uint32_t* changeVersion,
                                        char* error);
SRV_EXPORT int32_t Srv_GetPagePartitionRange(tagSRVPAGE* page, const tagTAVID* record, uint32_t* first,
                                             uint32_t* count, uint32_t* changeVersion, char* error);

/* Records. If the client makes the change in a page, `page` is this page. Otherwise, it is null. */

/* Starts a new record after the record `after`. Returns TAV_EXISTS if the ID `wanted` is already used. */
SRV_EXPORT int32_t Srv_CreateRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* after,
                                    const tagTAVID* wanted, uint32_t* index, tagSRVRECORD** record,
                                    uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_DestroyRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id,
                                     uint32_t* changeVersion, char* error);
/* Starts a new text for a record. It replaces the whole previous text. */
SRV_EXPORT int32_t Srv_OpenRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id,
                                  tagSRVRECORD** record, uint32_t* changeVersion, char* error);
/* The handle becomes invalid even if this function fails. `id` can contain the ID that a new record should
   get, and receives the ID of the record. If `keep` is 0, or if writing or closing has failed, an existing
   record keeps its old text, and a new record isn't created. */
SRV_EXPORT int32_t Srv_CloseRecord(tagSRVRECORD* record, const tagTAVID* level, tagTAVID* id, int32_t keep,
                                   char* error);
SRV_EXPORT int32_t Srv_WriteRecord(tagSRVRECORD* record, const void* bytes, uint32_t count,
                                   uint32_t* changeVersion, char* error);
/* `recordVersion` receives the number of the record's last change. */
SRV_EXPORT int32_t Srv_GetRecordVersion(tagSRVPAGE* page, const tagTAVID* id, uint32_t* recordVersion,
                                        uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_LogRecord(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id,
                                 uint32_t* changeVersion, char* error);
/* `kind` is ignored. */
SRV_EXPORT int32_t Srv_LogPageRecords(tagSRVPAGE* page, uint32_t kind, uint32_t first, uint32_t count,
                                      uint32_t* changeVersion, char* error);

/* Additional functions that the current engine exports. The manager doesn't load them. */

SRV_EXPORT int32_t Srv_CommitEx(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user,
                                uint32_t reserved, uint32_t* changeVersion, char* error);
SRV_EXPORT int32_t Srv_SetReportFunc(void (*report)(const char* text));
SRV_EXPORT void* Srv_GetClientParam(tagSRVTAV* infobaseHandle);
SRV_EXPORT void Srv_DumpTav(void);

#ifdef __cplusplus
}
#endif

/* A table with the addresses of a library's functions. The macros call X(name) for each function, in the
   order of the table. */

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

/* Libraries don't have to export these functions. */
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
