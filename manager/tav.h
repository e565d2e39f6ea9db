/* The client interface of the manager. Programs use it to create, change, search and read infobases.

   A program calls Tav_Initialize, creates a session and opens an infobase. At the end, it closes everything
   in the reverse order. Unless stated otherwise, functions that return int32_t return 0 or a result code
   (common/result_codes.h). After an error, Tav_GetErrorA returns a message. Strings are Windows-1252, paths
   are the bytes that the file system uses, and both end with a zero byte. Buffers for names must have
   TAV_NAME_SIZE bytes, and buffers for paths and locators must have TAV_PATH_SIZE bytes. Most structures
   begin with their size, which TAV_INIT sets.

   A session and everything in it can be used by only one thread at a time. Several threads can have a session
   each, but their calls are executed one after another, so a callback must not wait for a call in another
   thread. Tav_GetErrorA returns the last message of the calling thread. Handlers, pages, binders and
   infobases can be closed in any callback.

   If a program calls fork, the new process must open its infobases itself. It can read and close infobases
   that were already open, but it can't change them while the first process is running.

   A slow query delays the calls of all threads. A server should therefore pass a callback to
   Tav_ChangeQueryA. This callback is called repeatedly while the query is running (TAV_QUERY_WORKING), and
   can cancel a query that takes too long by returning -1. Measure the time from the first call of the
   callback, because the query may have to wait for the calls of other threads before it starts.

   Sessions share the memory for pages and for the words that queries look up. In addition, each session needs
   about 10 KB, and a few bytes for each record that its queries have found. A session that ranks results by
   relevance needs another byte for each record in its infobase.

   The manager is stopped by the last call of Tav_Terminate or at the end of the program. After that,
   Tav_CreateSession returns TAV_FAILED, and other functions that need the manager return TAV_NOT_STARTED or
   do nothing, so other threads may still call them. */
#ifndef MANAGER_TAV_H
#define MANAGER_TAV_H

#include <string.h>

#include "engine/srv_records.h"

#ifdef __cplusplus
extern "C" {
#endif

#define TAV_EXPORT __attribute__((visibility("default")))

/* Sets the size of a structure, and all its other members to zero. */
#define TAV_INIT(record) (memset(&(record), 0, sizeof(record)), (record).size = (uint32_t)sizeof(record))

typedef struct tagTAVSESSION tagTAVSESSION;
typedef struct tagTAVITERATOR tagTAVITERATOR;
typedef struct tagTAVOBJECT tagTAVOBJECT;
typedef struct tagTAVBINDER tagTAVBINDER;
typedef struct tagTAVPAGE tagTAVPAGE;
typedef struct tagTAVRECORD tagTAVRECORD; /* a record that is being written */
typedef struct tagTAVTXR tagTAVTXR;       /* a writer of record text */
typedef struct tagTAVEVENT tagTAVEVENT;   /* a handler of infobase events */
typedef struct tagTAVPAGEEVENT tagTAVPAGEEVENT;

/* Infobase events. An event about an item is the sum of two constants: the kind of item, such as
   TAV_EVENT_LEVEL, and the kind of change, such as TAV_EVENT_ADDED. `first` and `second` are parameters of
   TavEventProc. */
enum {
  TAV_EVENT_ADDED = 0,   /* first: const char* name */
  TAV_EVENT_REMOVED = 1, /* first: const tagTAVID* */
  TAV_EVENT_RENAMED = 2, /* first: const char* old name, second: const char* new name */
  TAV_EVENT_WRITTEN = 3, /* first: const tagTAVID* */

  TAV_EVENT_COMMITTED = 0x10000,
  TAV_EVENT_TITLE = 0x10001,     /* the title of the infobase was changed or removed */
  TAV_EVENT_REFRESHED = 0x10002, /* everything may have changed */
  TAV_EVENT_LEVEL = 0x20000,
  TAV_EVENT_FIELD = 0x40000,
  TAV_EVENT_HIGHLIGHTER = 0x80000,
  TAV_EVENT_GROUP = 0x100000,
  TAV_EVENT_BOOKMARK = 0x200000,
  TAV_EVENT_DESTINATION = 0x400000,
  TAV_EVENT_PARA_STYLE = 0x800000,
  TAV_EVENT_CHAR_STYLE = 0x1000000,
  TAV_EVENT_LINK_STYLE = 0x2000000,
  TAV_EVENT_OBJECT = 0x4000000 /* added: first is the class, second the name; renamed: ID and old name */
};

/* The rights of a user, which Tav_GetSecurity returns. */
enum {
  TAV_RIGHT_WRITE = 0x1,
  TAV_RIGHT_HIGHLIGHTERS = 0x2,
  TAV_RIGHT_BOOKMARKS = 0x4,
  TAV_RIGHT_NOTES = 0x8,
  TAV_RIGHT_EXPORT = 0x10000,
  TAV_RIGHT_COPY = 0x20000,
  TAV_RIGHT_PRINT = 0x40000,
  TAV_RIGHT_SHADOW = 0x80000, /* may create a shadow of this infobase */
  TAV_RIGHT_LISTS = 0x1000000 /* may list indexed words and the table of contents */
};

/* What is reconciled when a shadow is adapted to a new edition of its master. */
enum {
  TAVRECONCILE_DEFINITIONS = 0, /* all except text that was changed in both files; it can be merged later */
  TAVRECONCILE_ALL = 1
};
/* Options for reconciling: the versions that the merged text contains. Without options, text isn't merged. */
enum {
  TAVRECONCILE_WITH_ORIGINAL_MASTER = 1,
  TAVRECONCILE_WITH_NEW_MASTER = 2,
  TAVRECONCILE_WITH_SHADOW = 4
};

/* Query options. */
enum { TAVQUERY_COUNT_PARTITIONS = 1 /* the query map counts partitions with hits, not records */ };

typedef void (*TavEventProc)(void* user, uint32_t event, uintptr_t first, uintptr_t second);
typedef void (*TavPageEventProc)(void* user, uint32_t event, uint32_t first, uint32_t count);
typedef void (*TavInfobaseProc)(void* user, tagTAV* infobase);
typedef void (*TavModuleProc)(void* user, const char* name);

/* ---- The library ---- */

/* Starts the manager and its plug-ins. Messages are in the language of this locale. Call Tav_Terminate
   once for each call of this function. */
TAV_EXPORT int32_t Tav_Initialize(uint32_t locale);
/* Undoes one call to Tav_Initialize. The last call closes all sessions. */
TAV_EXPORT void Tav_Terminate(void);
/* Returns the message of the last error. It may end with a suffix such as "(113,1)", which shows where the
   error occurred in the library. The text remains valid until the next error in the same thread, or until the
   thread ends. */
TAV_EXPORT const char* Tav_GetErrorA(void);
/* Returns 1024. */
TAV_EXPORT uint32_t Tav_GetLibraryVersion(void);
/* While another computer is saving an infobase in a network folder, the data that it changes can't be read.
   Functions wait until the infobase has been saved, which can take minutes if the other computer goes to
   sleep. `proc` is called repeatedly during this time. If it returns 0, the waiting function fails with
   TAV_BEING_SAVED. Programs with windows should use this. The setting applies to all sessions until
   Tav_Terminate is called. */
TAV_EXPORT void Tav_SetWaitProc(TavWaitProc proc, void* user);
/* Does nothing. */
TAV_EXPORT void Tav_GetMemoryUsage(uint32_t first, uint32_t second);

/* ---- Sessions ---- */

TAV_EXPORT int32_t Tav_CreateSession(tagTAVSESSION** session);
/* Closes the session's infobases without saving them. */
TAV_EXPORT void Tav_DestroySession(tagTAVSESSION* session);
/* Always returns 1. */
TAV_EXPORT int32_t Tav_ValidateSession(tagTAVSESSION* session);
/* Makes each server dump debugging information about the session. */
TAV_EXPORT void Tav_DumpSession(tagTAVSESSION* session);
/* Permanently turns this session into a content session, in which Tav_BeginAsyncQueryA can be used for all
   infobases. */
TAV_EXPORT void Tav_SetContentSession(tagTAVSESSION* session);
/* The next three functions require a locator that contains the server. "<.//>" is the server on this
   computer. */

/* Calls `proc` for each open infobase of the session that has a file on the same volume as `path`. */
TAV_EXPORT int32_t Tav_EnumInfobasesOnVolumeA(tagTAVSESSION* session, const char* locator, const char* path,
                                              TavInfobaseProc proc, void* user);
/* Calls `proc` with the name of each language module, as required in the options for a new infobase. */
TAV_EXPORT int32_t Tav_EnumLanguageModulesA(tagTAVSESSION* session, const char* locator, TavModuleProc proc,
                                            void* user);
/* Returns the file name of a language module (TAV_PATH_SIZE bytes), its locale and its code page. */
TAV_EXPORT int32_t Tav_GetLanguageModuleInfoA(tagTAVSESSION* session, const char* locator, const char* module,
                                              char* file, uint32_t* locale, uint32_t* codePage);

/* ---- Infobases ---- */

/* Creates an infobase and opens it. If there is already a file with this name, it is deleted immediately. The
   new file is deleted when it is closed, unless it has been saved.

   If `options` is null, the infobase is compressed and uses the default language. If the options were only
   initialized with TAV_INIT, the infobase isn't compressed. The language must be a name from
   Tav_EnumLanguageModulesA. For any other name, such as "DEU", the default language is used, and no error is
   reported.

   With TAVCREATE_PHRASES and TAVCREATE_STOP_WORDS, the positions of common words such as "of" aren't stored.
   Searches for phrases are then less exact: "man of law" also finds "man and law" if the record contains "of"
   anywhere.

   Queries find the text of popups and notes as part of their record. To make it possible to search only in
   popups or only in notes, add the fields "Popup" and "Note", and write the content of each popup or note
   inside its field. Otherwise, [field,Note:word] finds nothing. If these fields don't have the index option
   TAVFIELD_OUTSIDE, other queries don't find the text of popups or notes.

   With TAVCREATE_DEFINITIONS, the language, the flags, the engine's own settings and the access rights are
   copied from the infobase in the option `master`, and new IDs continue after those of that infobase. Styles,
   fields and levels aren't copied; add them yourself. If TAVCREATE_CONTINUE is also set, the new infobase is
   a new edition of `master`. When it is saved for the first time, records that already existed in `master`
   are recognized, and get their old IDs and positions. IDs that were assigned before that save become
   invalid, except for those that you have requested yourself. */
TAV_EXPORT int32_t Tav_CreateInfobaseA(tagTAVSESSION* session, const char* locator,
                                       const tagTAVCREATEOPTIONSA* options, tagTAV** infobase);
/* `access` in the options only determines how the infobase is opened initially. If it is open for reading, it
   is reopened for writing as soon as you change it. To prevent this, set `fixedAccess`. */
TAV_EXPORT int32_t Tav_OpenInfobaseA(tagTAVSESSION* session, const char* locator,
                                     const tagTAVOPENOPTIONSA* options, tagTAV** infobase);
/* Closes the infobase and everything that was opened in it. Unsaved changes are lost. */
TAV_EXPORT void Tav_CloseInfobase(tagTAV* infobase);
/* Deletes an infobase. Fails if somebody has it open. */
TAV_EXPORT int32_t Tav_DestroyInfobaseA(tagTAVSESSION* session, const char* locator);
/* Returns 1024 for the current format, less for an older format, and 0 if the file isn't an infobase. */
TAV_EXPORT uint32_t Tav_GetFileVersionA(tagTAVSESSION* session, const char* locator);
/* Loads the changes that others have saved, and repeats all queries. Records that were created or changed in
   a page remain there, even if they aren't hits, until the page gets a new query or description.

   Fails if the file was replaced by another one, for example because a new edition was moved to this path
   ("mv"). In this case, close the infobase and open it again. If the replaced file is the master of a shadow
   with unsaved notes, the error is reported only after the notes have been saved.

   If a new edition was copied over the file ("cp"), each new query loads it or reports an error, in a slow
   network folder up to ten seconds later. But if the version of the edition is only slightly higher than that
   of the open infobase, it is treated as changes by others, which only this function loads. Until then, the
   results of earlier queries may lead to other records. */
TAV_EXPORT int32_t Tav_RefreshInfobase(tagTAV* infobase);
/* Like Tav_RefreshInfobase, but reports progress in the same way as Tav_ChangeQueryA. If it is canceled, it
   still succeeds, but queries that have not been repeated yet keep their previous results. */
TAV_EXPORT int32_t Tav_RefreshInfobaseEx(tagTAV* infobase, TavQueryProc progress, void* user);
/* Saves the infobase. Fails if a record is open, or an object that was opened with neither TAVOBJECT_READ nor
   TAVOBJECT_WRITE. `progress` must not call any functions except those that close something. */
TAV_EXPORT int32_t Tav_CommitA(tagTAV* infobase, TavProgressProc progress, void* user);
/* Returns nonzero if there are unsaved changes. */
TAV_EXPORT int32_t Tav_IsModified(tagTAV* infobase);
/* Updates the index, so that it contains all changes to records. Fails if a record is open. */
TAV_EXPORT int32_t Tav_UpdateIndexA(tagTAV* infobase, TavProgressProc progress, void* user);
/* Takes effect immediately, even if the infobase isn't saved afterward. If the infobase has no pass phrase
   yet, `oldPhrase` is ignored. */
TAV_EXPORT int32_t Tav_ChangePassPhraseA(tagTAV* infobase, const char* oldPhrase, const char* newPhrase);
/* Checks the internal structure of the file. If `fast` is nonzero, first checks whether all pages of the file
   can be read, and checks the rest only if some can't. The infobase must be open for reading. */
TAV_EXPORT int32_t Tav_Confirm(tagTAV* infobase, int32_t fast, TavProgressProc progress, void* user);
/* Writes an optimized copy of the infobase to `path`. The infobase must be open for reading. */
TAV_EXPORT int32_t Tav_OptimizeA(tagTAV* infobase, const char* path, const tagTAVOPTIMIZEOPTIONSA* options,
                                 TavProgressProc progress, void* user);
/* Adapts a shadow to the current edition of its master. `kind` and `options` are TAVRECONCILE_ constants. The
   shadow must have been saved. `progress` is called only while the queries are repeated at the end. If a text
   was changed both in the shadow and in the master, the merged text contains the versions one below
   another. Each is in a field: "Shadow", "Original Master" (which is hidden) or "New Master". */
TAV_EXPORT int32_t Tav_ReconcileShadowA(tagTAV* infobase, uint32_t kind, uint32_t options,
                                        TavProgressProc progress, void* user);
/* Like Tav_ReconcileShadowA, but for a single record of a page. The last three parameters are ignored. */
TAV_EXPORT int32_t Tav_ReconcileRecordA(tagTAVPAGE* page, uint32_t kind, uint32_t options, uint32_t index,
                                        uintptr_t unused1, uintptr_t unused2, uintptr_t unused3);
/* Returns 1 if the manager has been started. */
TAV_EXPORT int32_t Tav_Validate(tagTAV* infobase);
/* Makes the server dump debugging information about the infobase. */
TAV_EXPORT void Tav_Dump(tagTAV* infobase);

/* Returns the options with which the infobase was created and opened. Either pointer may be null. */
TAV_EXPORT int32_t Tav_GetOptionsA(tagTAV* infobase, tagTAVCREATEOPTIONSA* createOptions,
                                   tagTAVOPENOPTIONSA* openOptions);
/* Returns 1024 for the current format, and 0 after an error. */
TAV_EXPORT uint32_t Tav_GetInfobaseVersion(tagTAV* infobase);
TAV_EXPORT int32_t Tav_GetID(tagTAV* infobase, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetUILA(tagTAV* infobase, char* locator);
/* Returns an empty string if the infobase isn't a shadow. */
TAV_EXPORT int32_t Tav_GetMasterUILA(tagTAV* infobase, char* locator);
/* Returns the file name of the language module (TAV_NAME_SIZE bytes), its locale and its code page. Each
   pointer may be null. */
TAV_EXPORT int32_t Tav_GetLocaleA(tagTAV* infobase, char* name, uint32_t* locale, uint32_t* codePage);
/* Returns the date of the last revision as text (128 bytes). */
TAV_EXPORT int32_t Tav_GetRevDateA(tagTAV* infobase, char* date);
/* Returns whether the user can write to the file, regardless of how it was opened here. */
TAV_EXPORT int32_t Tav_IsWriteable(tagTAV* infobase, uint32_t* canWrite);
/* Use this if the user wants to open the infobase for reading only. From then on, Tav_IsWriteable returns 0
   in `canWrite` for this handle. */
TAV_EXPORT int32_t Tav_SetReadOnly(tagTAV* infobase, uint32_t readOnly);
TAV_EXPORT int32_t Tav_IsRightsManaged(tagTAV* infobase, uint32_t* hasRightsManagement);
TAV_EXPORT int32_t Tav_IsOpenedAsOwner(tagTAV* infobase, uint32_t* isOwner);
TAV_EXPORT int32_t Tav_IsBound(tagTAV* infobase, uint32_t* boundFlag);
/* Returns nonzero for a shadow whose master has changed since the shadow was created or last reconciled. If
   the master now has a lower version, returns TAV_MASTER_IS_OLDER. Such a master may be an old copy, or a new
   edition that was started before the last correction of the previous edition. */
TAV_EXPORT int32_t Tav_IsReconcileNeeded(tagTAV* infobase);
/* Returns the level by which queries group their results, or an ID of zero if there is none. */
TAV_EXPORT int32_t Tav_GetDefPartitionID(tagTAV* infobase, tagTAVID* level);
TAV_EXPORT int32_t Tav_SetDefPartitionID(tagTAV* infobase, const tagTAVID* level);
/* Read and set the paths, without extensions, of the log files and the lock file that all users of the
   infobase share. */
TAV_EXPORT int32_t Tav_GetControlFilePathsA(tagTAV* infobase, char* logPath, char* lockPath);
TAV_EXPORT int32_t Tav_SetControlFilePathsA(tagTAV* infobase, const char* logPath, const char* lockPath);
TAV_EXPORT tagTAVSESSION* Tav_GetInfobaseSession(tagTAV* infobase);
/* Returns the user's rights as TAV_RIGHT_ flags. */
TAV_EXPORT uint32_t Tav_GetSecurity(tagTAV* infobase);

/* The parts of a locator such as "<server/second/third>path". They point into the locator's text. */
typedef struct tagTAVTEXTPART {
  const char* text;
  uint32_t length;
} tagTAVTEXTPART;
typedef struct tagTAVUILPARTS {
  tagTAVTEXTPART server, second, third;
  tagTAVTEXTPART drive, directory, fileName, extension; /* unchanged if there is no path */
} tagTAVUILPARTS;

TAV_EXPORT int32_t Tav_SplitUILA(const char* locator, tagTAVUILPARTS* parts);
/* Joins the parts into a locator. If the buffer is too small, the locator is truncated. `length` receives the
   length of the text in the buffer. */
TAV_EXPORT int32_t Tav_BuildUILA(const tagTAVUILPARTS* parts, char* buffer, uint32_t size, uint32_t* length);

/* ---- Infobase events ---- */

/* Calls `proc` for each event that has at least one bit in common with `mask`, in the thread that makes the
   change. If `proc` throws an exception, the function that made the change returns an error, but the change
   remains. */
TAV_EXPORT int32_t Tav_RegisterEventHandler(tagTAV* infobase, uint32_t mask, TavEventProc proc, void* user,
                                            tagTAVEVENT** handler);
TAV_EXPORT void Tav_UnregisterEventHandler(tagTAVEVENT* handler);
/* Returns the previous mask. */
TAV_EXPORT uint32_t Tav_ChangeEventHandlerFlags(tagTAVEVENT* handler, uint32_t mask);
TAV_EXPORT int32_t Tav_GetSuspendEvents(tagTAV* infobase);
/* While events are suspended, event handlers of the infobase are not called, and these events are lost. Page
   event handlers are still called. When events are resumed, both kinds of handlers are notified that
   everything may have changed. */
TAV_EXPORT void Tav_SetSuspendEvents(tagTAV* infobase, int32_t suspend);

/* ---- Styles, fields and named items ----

   The functions for all kinds of items work in the same way. When an item is added, `id` receives its ID and
   may be null. The result is TAV_EXISTS if the name is already used. Names are truncated to 127 bytes.
   `wantedId` may be null. It is a request for a certain ID, which the current engine supports only for
   records. Items and objects always get a new ID. Formats must not be null. A character format that was only
   initialized with TAV_INIT has no effect on text. Iterators list the names that match a mask, or all names
   if it is "*". Changes require the right to write. For highlighters and bookmarks, their own right is
   sufficient. */

TAV_EXPORT int32_t Tav_AddCharStyleA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                                     const tagTAVID* wantedId, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveCharStyleA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameCharStyleA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateCharStyleIteratorA(tagTAV* infobase, const char* mask,
                                                tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadCharStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteCharStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetCharStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetCharStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name);

TAV_EXPORT int32_t Tav_AddLinkStyleA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                                     const tagTAVID* wantedId, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveLinkStyleA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameLinkStyleA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateLinkStyleIteratorA(tagTAV* infobase, const char* mask,
                                                tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadLinkStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteLinkStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetLinkStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetLinkStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name);

TAV_EXPORT int32_t Tav_AddHighlighterA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                                       const tagTAVID* wantedId, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveHighlighterA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameHighlighterA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateHighlighterIteratorA(tagTAV* infobase, const char* mask,
                                                  tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadHighlighterA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteHighlighterA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetHighlighterIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetHighlighterNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* Lists the words that are marked with a highlighter. */
TAV_EXPORT int32_t Tav_CreateHighlighterTermIteratorA(tagTAV* infobase, const char* name, const char* mask,
                                                      tagTAVITERATOR** iterator);

/* To add or write a paragraph style, all three structures are required, and all bits of their masks must be
   set. When reading, each of them may be null. */
TAV_EXPORT int32_t Tav_AddParaStyleA(tagTAV* infobase, const char* name, const tagTAVSTYLE* style,
                                     const tagTAVPARA* para, const tagTAVCHARA* format,
                                     const tagTAVID* wantedId, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveParaStyleA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameParaStyleA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateParaStyleIteratorA(tagTAV* infobase, const char* mask,
                                                tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadParaStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVSTYLE* style,
                                      tagTAVPARA* para, tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteParaStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVSTYLE* style,
                                       const tagTAVPARA* para, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetParaStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetParaStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name);

/* Field types: 1 text, 2 integer, 3 decimal number, 4 date, 5 time. */
/* Index options determine what queries find in a field. Without any option, queries find the records that
   contain the field, but no words or values in it. Without OUTSIDE and TAGS, queries find words in the field,
   including those in fields nested in it, only if they search in these fields.

   The stored options, which Tav_GetFieldIndexOptions returns, may differ from the requested ones: WORDS and
   VALUE together have the effect of VALUE alone, fields of other types than text always have VALUE, and all
   fields whose words are found as part of the record's text have OUTSIDE. These include all fields that were
   created by older versions of the engine.

   Dates and times can have any format that the infobase's language supports (Tav_GetFieldPictureA), in
   English for example 3/4/1999, 1999-03-04, March 4, 1999 and 1:30 pm. Text in any other format isn't a
   value. */
enum {
  TAVFIELD_WORDS = 0x1,          /* single words of a text */
  TAVFIELD_VALUE = 0x2,          /* the whole text, such as "red rose"; or the number, date or time */
  TAVFIELD_OUTSIDE = 0x4,        /* text in this field is also found outside of the field */
  TAVFIELD_POSITIONS = 0x10,     /* phrase and proximity searches use the index instead of the text */
  TAVFIELD_NO_STOP_WORDS = 0x20, /* the positions of common words such as "the" aren't stored */
  TAVFIELD_CASE = 0x40,          /* queries are case-sensitive */
  TAVFIELD_YEARS_2000 = 0x80,    /* two-digit years from 0 to 49 are 2000 to 2049 */
  TAVFIELD_TAGS = 0x100          /* "and" and phrases apply to a single occurrence of the field */
};
TAV_EXPORT int32_t Tav_AddFieldA(tagTAV* infobase, const char* name, uint32_t type, uint32_t indexOptions,
                                 const tagTAVCHARA* format, uint32_t flags, const tagTAVID* wantedId,
                                 tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveFieldA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameFieldA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateFieldIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
/* `flags` may be null. */
TAV_EXPORT int32_t Tav_ReadFieldA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format, uint32_t* flags);
TAV_EXPORT int32_t Tav_WriteFieldA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format,
                                   uint32_t flags);
TAV_EXPORT int32_t Tav_GetFieldIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetFieldNameA(tagTAV* infobase, const tagTAVID* id, char* name);
TAV_EXPORT int32_t Tav_GetFieldType(tagTAV* infobase, const tagTAVID* id, uint32_t* type);
TAV_EXPORT int32_t Tav_GetFieldIndexOptions(tagTAV* infobase, const tagTAVID* id, uint32_t* indexOptions);
/* Returns one of the formats ("pictures") in which values of this type can be displayed, and an example.
   Formats are numbered from 0. Both buffers must have 2048 bytes, and `example` may be null. */
TAV_EXPORT int32_t Tav_GetFieldPictureA(tagTAV* infobase, uint32_t type, uint32_t index, char* picture,
                                        char* example);
/* Lists the indexed words or values of a field. */
TAV_EXPORT int32_t Tav_CreateFieldTermIteratorA(tagTAV* infobase, const char* name, const char* mask,
                                                tagTAVITERATOR** iterator);

TAV_EXPORT int32_t Tav_AddGroupA(tagTAV* infobase, const char* name, const tagTAVID* wantedId, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveGroupA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameGroupA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateGroupIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_GetGroupIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetGroupNameA(tagTAV* infobase, const tagTAVID* id, char* name);

TAV_EXPORT int32_t Tav_AddBookmarkA(tagTAV* infobase, const char* name, const tagTAVID* wantedId,
                                    tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveBookmarkA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameBookmarkA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateBookmarkIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_GetBookmarkIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetBookmarkNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* Finds the first record of the page that contains the bookmark. `missing` is set to nonzero if there is
   none. Returns TAV_NOT_FOUND if no record of the infobase contains the bookmark. */
TAV_EXPORT int32_t Tav_FindBookmark(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* missing);

TAV_EXPORT int32_t Tav_AddDestinationA(tagTAV* infobase, const char* name, const tagTAVID* wantedId,
                                       tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveDestinationA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameDestinationA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateDestinationIteratorA(tagTAV* infobase, const char* mask,
                                                  tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_GetDestinationIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetDestinationNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* Works like Tav_FindBookmark. */
TAV_EXPORT int32_t Tav_FindDestination(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index,
                                       int32_t* missing);

/* ---- Levels ---- */

/* Adds a level directly above the level `before`. The lowest level contains the records that aren't headings.
   Its ID is zero. Its name is "Normal Level", or "Normale Ebene" if the program that created the infobase had
   started the manager with a German locale.

   The format applies to the headings of this level. As for paragraph styles, `mask` must be 0xFFFFFFFF in
   `para` and `format`. So also set the two colors of `format`, for example to TAVCOLOR_SPECIAL: if both
   remain 0, headings are black on black. The table of contents shows only the text between two
   TXR_CUSTOM_HEADING tokens. Without them, it contains an empty line for the heading. examples/garden.cpp
   adds a level and two headings. */
TAV_EXPORT int32_t Tav_AddLevelA(tagTAV* infobase, const char* name, const char* before,
                                 const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* format,
                                 const tagTAVID* wantedId, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveLevelA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameLevelA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateLevelIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadLevelA(tagTAV* infobase, const tagTAVID* id, tagTAVSTYLE* style, tagTAVPARA* para,
                                  tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteLevelA(tagTAV* infobase, const tagTAVID* id, const tagTAVSTYLE* style,
                                   const tagTAVPARA* para, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetLevelIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetLevelNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* The highest level has a depth of 1. */
TAV_EXPORT int32_t Tav_GetLevelDepth(tagTAV* infobase, const tagTAVID* id, uint32_t* depth);
TAV_EXPORT int32_t Tav_GetLevelByDepth(tagTAV* infobase, uint32_t depth, tagTAVID* id);
/* Lists of headings contain the words of each heading in lowercase. The heading of a record is the text
   between its two TXR_CUSTOM_HEADING tokens. */

/* Lists the headings directly below the heading with this path. A path consists of all headings from the
   highest level down, separated by a byte with the value 1. It isn't case-sensitive. If it is empty, the
   highest headings are listed. */
TAV_EXPORT int32_t Tav_CreateChildrenIteratorA(tagTAV* infobase, const char* path, tagTAVITERATOR** iterator);
/* Lists the headings of one level. */
TAV_EXPORT int32_t Tav_CreateHeadingIteratorA(tagTAV* infobase, const char* level, const char* mask,
                                              tagTAVITERATOR** iterator);

/* ---- Iterators ----

   An iterator points to a name in a sorted list. The functions from Tav_FindA to Tav_PrevA move the iterator
   and copy the name at its new position. If there is no such name, they return TAV_END_OF_DATA. */

/* Lists the indexed words that match a mask. */
TAV_EXPORT int32_t Tav_CreateTermIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
/* Moves to the first name at or after `startName`, or to the first name of the list if `startName` is empty.
   Returns TAV_FAILED if `startName` doesn't match the iterator's mask. Headings below another heading are
   sorted in the order of the text. In such a list, moves to the heading that is most similar to `startName`.
 */
TAV_EXPORT int32_t Tav_FindA(tagTAVITERATOR* iterator, const char* startName, char* name);
/* Moves to the first name, and then forward by `skippedCount` names. */
TAV_EXPORT int32_t Tav_FirstA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name);
/* Moves to the last name, and then backward by `skippedCount` names. */
TAV_EXPORT int32_t Tav_LastA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name);
/* Moves forward by `skippedCount` + 1 names. If `skippedCount` is 0xFFFFFFFF, the iterator doesn't move. */
TAV_EXPORT int32_t Tav_NextA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name);
/* Moves backward by `skippedCount` + 1 names. If `skippedCount` is 0xFFFFFFFF, the iterator doesn't move. */
TAV_EXPORT int32_t Tav_PrevA(tagTAVITERATOR* iterator, uint32_t skippedCount, char* name);
TAV_EXPORT int32_t Tav_GetTermIteratorCount(tagTAVITERATOR* iterator, uint32_t* count);
TAV_EXPORT void Tav_DestroyIterator(tagTAVITERATOR* iterator);

/* ---- Objects: named blocks of data, each of which belongs to a class ----

   To add a picture, create an object of the class "Brixa Objects", and write the bytes of the picture file to
   it. Then write "Picture", with the terminating zero, to its property "HND". To display the picture in the
   text, write the token TXR_PICTURE with the object's ID. */

/* How an object is opened. Without any of these flags, it is read directly from the infobase. */
enum {
  TAVOBJECT_READ = 1,   /* reads from a copy */
  TAVOBJECT_WRITE = 2,  /* writes to a copy, which is stored on closing; it is empty without TAVOBJECT_READ */
  TAVOBJECT_DIRECT = 4, /* reads directly from the infobase, from beginning to end */
  TAVOBJECT_REPLACE = 8 /* writes new content directly to the infobase, from beginning to end */
};

/* Creates an object and opens it. `wantedId` has no effect. `wantedId` and `id` may be null. */
TAV_EXPORT int32_t Tav_CreateObjectA(tagTAV* infobase, const char* className, const char* name, uint32_t mode,
                                     const tagTAVID* wantedId, tagTAVID* id, tagTAVOBJECT** object);
TAV_EXPORT int32_t Tav_OpenObject(tagTAV* infobase, const tagTAVID* id, uint32_t mode, tagTAVOBJECT** object);
/* Stores the changes and closes the object. After an error, the object keeps its old content. The handle
   becomes invalid in any case. */
TAV_EXPORT int32_t Tav_CloseObject(tagTAVOBJECT* object);
/* `read` receives the number of bytes read, and may be null. */
TAV_EXPORT int32_t Tav_ReadObject(tagTAVOBJECT* object, void* buffer, uint32_t count, uint32_t* read);
TAV_EXPORT int32_t Tav_WriteObject(tagTAVOBJECT* object, const void* bytes, uint32_t count);
/* `origin` is 0 for the beginning, 1 for the current position, and 2 for the end of the object. `position`
   receives the new position, and may be null. */
TAV_EXPORT int32_t Tav_SeekObject(tagTAVOBJECT* object, int32_t offset, uint32_t origin, uint32_t* position);
TAV_EXPORT int32_t Tav_GetObjectSize(tagTAVOBJECT* object, uint32_t* size);
TAV_EXPORT int32_t Tav_SetObjectSize(tagTAVOBJECT* object, uint32_t size);
TAV_EXPORT int32_t Tav_DestroyObjectA(tagTAV* infobase, const char* className, const char* name);
TAV_EXPORT int32_t Tav_RenameObjectA(tagTAV* infobase, const char* className, const char* oldName,
                                     const char* newName);
TAV_EXPORT int32_t Tav_GetObjectIDA(tagTAV* infobase, const char* className, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetObjectNameA(tagTAV* infobase, const tagTAVID* id, char* name);
TAV_EXPORT int32_t Tav_GetObjectClassA(tagTAV* infobase, const tagTAVID* id, char* className);
TAV_EXPORT int32_t Tav_CreateObjectIteratorA(tagTAV* infobase, const char* className, const char* mask,
                                             tagTAVITERATOR** iterator);

/* ---- Properties: named values of the infobase (type 0) or of the object `owner` (type 1) ----

   The following properties of the infobase are texts with a terminating zero: "TTL" is the title, "ATH" the
   author, "SBJ" the subject, "ABS" the abstract and "CMM" the remark. */

TAV_EXPORT int32_t Tav_CreatePropertyIteratorA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                               const char* mask, tagTAVITERATOR** iterator);
/* Copies as much of the value as fits into the buffer. `read` receives the number of bytes, and may be null.
   Returns TAV_NOT_FOUND if there is no such property, and TAV_END_OF_DATA if the property is empty. */
TAV_EXPORT int32_t Tav_ReadPropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* name,
                                     void* buffer, uint32_t bufferSize, uint32_t* read);
TAV_EXPORT int32_t Tav_GetPropertySizeA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                        const char* name, uint32_t* valueSize);
TAV_EXPORT int32_t Tav_WritePropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                      const char* name, const void* value, uint32_t valueSize);
TAV_EXPORT int32_t Tav_DestroyPropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                        const char* name);

/* ---- Binders: a query, and the pages that show its results ----

   docs/server_queries.md describes the syntax of queries and of page descriptions. */

/* Creates a binder with one page for each description. If the query is null or contains a syntax error, the
   binder gets an empty query, and no error is reported. Use Tav_ChangeQueryA for queries that users have
   typed. */
TAV_EXPORT int32_t Tav_CreateBinderA(tagTAV* infobase, const char* query, uint32_t pageCount,
                                     const char* const* descriptions, tagTAVPAGE** pages,
                                     tagTAVBINDER** binder);
TAV_EXPORT void Tav_DestroyBinder(tagTAVBINDER* binder);
/* Runs a new query. If this fails, the binder keeps its previous query. A syntax error does not count as a
   failure: the result may then be that of the first operand, or empty. Before you rely on the number of hits,
   check that the query map (Tav_EnumQueryMapA) has no node of kind 0, which contains an error message. */
TAV_EXPORT int32_t Tav_ChangeQueryA(tagTAVBINDER* binder, const char* query, TavQueryProc progress,
                                    void* user);
/* Like Tav_ChangeQueryA, but with options (TAVQUERY_ constants). */
TAV_EXPORT int32_t Tav_ChangeQueryExA(tagTAVBINDER* binder, const char* query, uint32_t options,
                                      TavQueryProc progress, void* user);
/* Calls `proc` for each node of the query with its number of hits. Operands come before their operator. */
TAV_EXPORT int32_t Tav_EnumQueryMapA(tagTAVBINDER* binder, TavQueryMapProc proc, void* user);
/* Starts a query whose text is still changing, for example while the user is typing. The pages are updated
   when the query ends. The query runs in the calling thread. Outside a content session, this works only for
   infobases whose file the user can't write, regardless of how it was opened. For others, the function
   returns TAV_FAILED, with a message about a thread that could not be started. It also fails if the binder
   already has such a query. Until the query ends, Tav_ChangeQueryA fails for all binders of the process. */
TAV_EXPORT int32_t Tav_BeginAsyncQueryA(tagTAVBINDER* binder, const char* query, TavQueryProc progress,
                                        void* user);
/* Like Tav_BeginAsyncQueryA, but with options (TAVQUERY_ constants). */
TAV_EXPORT int32_t Tav_BeginAsyncQueryExA(tagTAVBINDER* binder, const char* query, uint32_t options,
                                          TavQueryProc progress, void* user);
/* Continues the query with a new text. */
TAV_EXPORT int32_t Tav_UpdateAsyncQueryA(tagTAVBINDER* binder, const char* query);
/* Ends the query. Its last text becomes the binder's query. If `cancel` is nonzero, the binder returns to its
   previous query. */
TAV_EXPORT int32_t Tav_EndAsyncQuery(tagTAVBINDER* binder, int32_t cancel);
TAV_EXPORT tagTAV* Tav_GetBinderTav(tagTAVBINDER* binder);
/* The result is valid until the query changes. */
TAV_EXPORT const char* Tav_GetBinderQueryA(tagTAVBINDER* binder);

/* ---- Pages ----

   The records of a page are numbered from 0. Functions that search for a record return an index and a flag.
   The flag is 0 if the record is at this index. It is negative if the record would come after the one at this
   index, and positive if it would come before it.

   If others have deleted a record, functions that read it fail with TAV_NOT_FOUND, and functions that open it
   fail with TAV_FAILED. In this case, call Tav_RefreshInfobase and read the page again. */

TAV_EXPORT int32_t Tav_AddPageA(tagTAVBINDER* binder, const char* description, tagTAVPAGE** page);
/* Changes the description of a page. The page gets no event, because the caller knows that its records and
   their number are new.

   You can also pass the description that the page already has. It then gets the event TAV_PAGE_REBUILT, and
   no longer contains records only because they were created or changed there. If the page returns the text of
   records ([fulltext]), the next Tav_RefreshInfobase sorts its hits again. */
TAV_EXPORT int32_t Tav_ChangePageA(tagTAVPAGE* page, const char* description);
/* Like Tav_ChangePageA, but calls `progress` repeatedly (TAV_QUERY_WORKING), because sorting can take a long
   time in a large infobase. If `progress` returns -1, the page remains unchanged. */
TAV_EXPORT int32_t Tav_ChangePageExA(tagTAVPAGE* page, const char* description, TavQueryProc progress,
                                     void* user);
TAV_EXPORT int32_t Tav_RemovePage(tagTAVPAGE* page);
TAV_EXPORT tagTAV* Tav_GetBinderPageTav(tagTAVPAGE* page);
TAV_EXPORT tagTAVBINDER* Tav_GetPageBinder(tagTAVPAGE* page);
/* Returns the length of the complete description. Unless `buffer` is null, copies as much of it as fits. */
TAV_EXPORT uint32_t Tav_GetPageDescriptionA(tagTAVPAGE* page, char* buffer, uint32_t size);
TAV_EXPORT int32_t Tav_GetCount(tagTAVPAGE* page, tagTAVCOUNT* count);
/* Returns the position of a record in the list of hits and in the lists of partitions. */
TAV_EXPORT int32_t Tav_GetLocation(tagTAVPAGE* page, uint32_t index, tagTAVLOCATION* location);
/* Finds a record by its position in a list, counted from 1. `list` is 0 for the page's partitions, 1 for the
   partitions with hits, 2 for the hits, and 3 for the first hit in each partition with hits. */
TAV_EXPORT int32_t Tav_FindLocation(tagTAVPAGE* page, uint32_t list, uint32_t ordinal, uint32_t* index,
                                    int32_t* flag);
TAV_EXPORT int32_t Tav_GetRecordID(tagTAVPAGE* page, uint32_t index, tagTAVID* id);
/* Returns TAV_NOT_FOUND if the record was deleted. */
TAV_EXPORT int32_t Tav_FindRecordByID(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag);
/* Finds a record of one page in another page of the same binder. */
TAV_EXPORT int32_t Tav_MapRecord(tagTAVPAGE* page, uint32_t index, tagTAVPAGE* otherPage,
                                 uint32_t* otherIndex, int32_t* flag);
/* Calls `proc` for each heading above a record, beginning with the highest one. */
TAV_EXPORT int32_t Tav_EnumParentsA(tagTAVPAGE* page, const tagTAVID* record, TavParentProc proc, void* user);
/* Returns the level by which the query groups its hits, or an ID of zero if there is none. */
TAV_EXPORT int32_t Tav_GetPagePartition(tagTAVPAGE* page, tagTAVID* level);
/* Returns which records of the page are in the branch of a heading, including the heading itself. */
TAV_EXPORT int32_t Tav_GetPagePartitionRange(tagTAVPAGE* page, const tagTAVID* record, uint32_t* first,
                                             uint32_t* count);
/* Expands the table of contents below a heading: by one level, or completely if `depth` is 1. The index
   0xFFFFFFFF is the root. Branches stay expanded or collapsed when the infobase is saved or refreshed. */
TAV_EXPORT int32_t Tav_AddChildren(tagTAVPAGE* page, uint32_t index, uint32_t depth);
TAV_EXPORT int32_t Tav_RemoveChildren(tagTAVPAGE* page, uint32_t index);
/* Selects a whole branch of the table of contents, or clears its selection. The index 0xFFFFFFFF means
   everything. */
TAV_EXPORT int32_t Tav_TagChildren(tagTAVPAGE* page, uint32_t index, int32_t tag);
TAV_EXPORT int32_t Tav_TagRecord(tagTAVPAGE* page, int32_t tag, uint32_t first, uint32_t count);
/* Prevents others from changing these records: other windows until the records are written, and other users
   until the next save. If `first` and `count` are 0, other windows may again change all records that this
   page has locked. The same applies to other users if no page has locked any records and there are no unsaved
   changes. */
TAV_EXPORT int32_t Tav_LockPageRecords(tagTAVPAGE* page, uint32_t first, uint32_t count);
/* Sends records to `proc` as tokens, with a TXR_RECORD_BREAK between two records, until `proc` returns 0.
   Even then, the call succeeds, so the callback has to store its own errors. Each record is complete, but
   others may save between two records, so that the first ones may be older than the rest. */
TAV_EXPORT int32_t Tav_ReadPageRecordsA(tagTAVPAGE* page, uint32_t first, uint32_t count, TXRPROC proc,
                                        void* user);
/* Calls `proc` for each change to the page (TAV_PAGE_ constants), in the thread that makes the change. */
TAV_EXPORT int32_t Tav_RegPageEventHandler(tagTAVPAGE* page, TavPageEventProc proc, void* user,
                                           tagTAVPAGEEVENT** handler);
TAV_EXPORT void Tav_UnregPageEventHandler(tagTAVPAGEEVENT* handler);

/* ---- Records ---- */

/* Starts a new record after the record `previousRecord`, or before all others if `previousRecord` is null.
   `wantedId` is the ID for the new record, and may be null. Returns TAV_EXISTS if this ID is already used. */
TAV_EXPORT int32_t Tav_CreateRecord(tagTAV* infobase, const tagTAVID* previousRecord,
                                    const tagTAVID* wantedId, tagTAVRECORD** record);
/* Like Tav_CreateRecord, but creates the record in a page. The page always contains the new record, and gets
   no event for it. `index` receives the record's index in the page, and may be null. */
TAV_EXPORT int32_t Tav_CreatePageRecord(tagTAVPAGE* page, const tagTAVID* previousRecord,
                                        const tagTAVID* wantedId, tagTAVRECORD** record, uint32_t* index);
/* Starts a new text for a record of the page. It replaces the whole previous text. While the record is open,
   and then until you save, nobody else can change it. Once it is open, Tav_ReadPageRecordsA returns its
   current text. Change this text, not one that was read before; see examples/garden.cpp. Returns TAV_IN_USE
   if somebody else is using the record. Try again later in this case.

   You can't cancel the change of an open record: if you close it without writing anything, it is empty, and
   only Tav_CloseInfobase undoes this. To compare the text first, lock the record with Tav_LockPageRecords. If
   Tav_GetRecordVersion then returns the same number as the TXR_VALUE_A token of a saved text that was read
   earlier, that text is still current. After that, open the record, or unlock it by calling
   Tav_LockPageRecords with `first` and `count` 0. */
TAV_EXPORT int32_t Tav_OpenPageRecord(tagTAVPAGE* page, const tagTAVID* id, tagTAVRECORD** record);
TAV_EXPORT int32_t Tav_OpenRecord(tagTAVPAGE* page, const tagTAVID* id, tagTAVRECORD** record);
/* Writes one token (common/txr.h). TXR_RECORD_BREAK ends the record and starts another one after it. Two
   tokens are accepted although they are never part of the stored text: TXR_LEVEL_ID makes the record a
   heading, and TXR_RECORD_ID requests an ID for a new record. If this ID is already used, the record gets
   another one.

   A token is rejected if its data is invalid: null instead of a structure that the token requires, a link,
   note, script or control of more than 32,767 bytes, or damaged popup text. The record remains valid in this
   case. You can continue, and the record is stored without this token. After any other error, such as a full
   disk, the record can't be stored: all further tokens and closing the record fail. */
TAV_EXPORT int32_t Tav_WriteRecordA(tagTAVRECORD* record, uint32_t token, uintptr_t a, uintptr_t b);
/* Stores the record. `id` receives its ID, and may be null. Everything that was written up to this point
   becomes the text of the record, even if your own code has failed in the meantime. To prepare the complete
   text beforehand, lock the record, read it, and write it to Tav_BeginWriteTxr. Then open the record and use
   Tav_ReadTxr to send the prepared text. If Tav_CloseRecord fails, an existing record keeps its old text, and
   a new record isn't created. The handle becomes invalid in any case. */
TAV_EXPORT int32_t Tav_CloseRecord(tagTAVRECORD* record, tagTAVID* id);
TAV_EXPORT int32_t Tav_DestroyRecord(tagTAV* infobase, const tagTAVID* id);
/* Like Tav_DestroyRecord, but deletes the record in a page. The page gets no event for this. */
TAV_EXPORT int32_t Tav_DestroyPageRecord(tagTAVPAGE* page, const tagTAVID* id);
/* Returns the number of the record's last change. */
TAV_EXPORT int32_t Tav_GetRecordVersion(tagTAVPAGE* page, const tagTAVID* id, uint32_t* version);
/* Informs the log driver that records were displayed (`kind` 0), copied (1) or printed (2). Returns
   TAV_REFUSED if the driver reports an error. */
TAV_EXPORT int32_t Tav_LogRecord(tagTAV* infobase, uint32_t kind, const tagTAVID* id);
TAV_EXPORT int32_t Tav_LogPageRecords(tagTAVPAGE* page, uint32_t kind, uint32_t first, uint32_t count);

/* ---- Record text outside an infobase ---- */

/* Sends the record text that `reader` provides to `proc` as tokens, until `proc` returns 0. */
TAV_EXPORT int32_t Tav_ReadTxr(tagTAVREAD* reader, TXRPROC proc, void* user);
/* Converts tokens to record text, which is passed to `writer`. */
TAV_EXPORT int32_t Tav_BeginWriteTxr(tagTAVWRITE* writer, tagTAVTXR** txr);
/* If `full` is nonzero, the text also contains the tokens that are marked as "full" in common/txr.h. */
TAV_EXPORT int32_t Tav_BeginWriteTxrEx(tagTAVWRITE* writer, tagTAVTXR** txr, int32_t full);
TAV_EXPORT int32_t Tav_WriteTxr(tagTAVTXR* txr, uint32_t token, uintptr_t a, uintptr_t b);
/* Writes the rest of the text. The handle, which may be null, becomes invalid in any case. */
TAV_EXPORT int32_t Tav_EndWriteTxr(tagTAVTXR* txr);

/* Converts an ID to its short form, which has at most 17 bytes, or back. Both functions return the address
   after the short form. */
TAV_EXPORT void* Tav_CompressID(void* buffer, const tagTAVID* id);
TAV_EXPORT const void* Tav_DecompressID(const void* bytes, tagTAVID* id);

#ifdef __cplusplus
}
#endif

#endif
