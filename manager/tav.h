/* The client interface: how programs build, change, query and read infobases.

   A program calls Tav_Initialize, makes a session, opens an infobase, and gives everything back in the
   reverse order. Functions that return int32_t return 0 or a result code (common/result_codes.h) unless
   they say otherwise; Tav_GetErrorA then has the text. Texts are Windows-1252, paths the bytes of the file
   system, and both end with a zero byte. A buffer for a name has TAV_NAME_SIZE bytes, one for a path or
   locator TAV_PATH_SIZE. Every record begins with its size, which TAV_INIT sets.

   One thread at a time uses a session and what belongs to it. Threads with a session each take turns, call by
   call, so that no callback may wait for the call of another thread; Tav_GetErrorA has the text of the thread
   that asks. Handlers, pages, binders and infobases may be closed from inside any callback.

   A costly query holds up the calls of all threads. A server passes Tav_ChangeQueryA a procedure, which is
   asked again and again while the query runs (TAV_QUERY_WORKING), and ends it with -1 when it has taken too
   long.

   Sessions share the memory for pages and for the words that queries look up. Each needs some 10 KB besides,
   and a few bytes for each record that its queries have found. One that ranks by relevance needs another byte
   for each record of its infobase.

   Once the manager has stopped, with the last Tav_Terminate or the end of the program, calls give
   TAV_NOT_STARTED or do nothing, so that threads may still be at work then. */
#ifndef MANAGER_TAV_H
#define MANAGER_TAV_H

#include <string.h>

#include "engine/srv_records.h"

#ifdef __cplusplus
extern "C" {
#endif

#define TAV_EXPORT __attribute__((visibility("default")))

/* Makes every member of a record zero and sets its size. */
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

/* Events. An item's event is its class with a change added. */
enum {
  TAV_EVENT_ADDED = 0,   /* first: const char* name */
  TAV_EVENT_REMOVED = 1, /* first: const tagTAVID* */
  TAV_EVENT_RENAMED = 2, /* first: const char* old name, second: const char* new name */
  TAV_EVENT_WRITTEN = 3, /* first: const tagTAVID* */

  TAV_EVENT_COMMITTED = 0x10000,
  TAV_EVENT_TITLE = 0x10001,     /* the infobase's title was written or removed */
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
  TAV_EVENT_OBJECT = 0x4000000 /* added: class and name; renamed: ID and old name */
};

/* Bits of Tav_GetSecurity. */
enum {
  TAV_RIGHT_WRITE = 0x1,
  TAV_RIGHT_HIGHLIGHTERS = 0x2,
  TAV_RIGHT_BOOKMARKS = 0x4,
  TAV_RIGHT_NOTES = 0x8,
  TAV_RIGHT_EXPORT = 0x10000,
  TAV_RIGHT_COPY = 0x20000,
  TAV_RIGHT_PRINT = 0x40000,
  TAV_RIGHT_SHADOW = 0x80000, /* may be the master of a shadow */
  TAV_RIGHT_LISTS = 0x1000000 /* may list index words and contents */
};

/* Kinds of reconciling. */
enum {
  TAVRECONCILE_DEFINITIONS = 0, /* everything but the texts that both have changed, which go on waiting */
  TAVRECONCILE_ALL = 1
};
/* Options of reconciling: the versions that a merged text shows. Without any, texts are not merged. */
enum {
  TAVRECONCILE_WITH_ORIGINAL_MASTER = 1,
  TAVRECONCILE_WITH_NEW_MASTER = 2,
  TAVRECONCILE_WITH_SHADOW = 4
};

/* Options of a query. */
enum { TAVQUERY_COUNT_PARTITIONS = 1 /* the query map counts partitions with hits, not records */ };

typedef void (*TavEventProc)(void* user, uint32_t event, uintptr_t first, uintptr_t second);
typedef void (*TavPageEventProc)(void* user, uint32_t event, uint32_t first, uint32_t count);
typedef void (*TavInfobaseProc)(void* user, tagTAV* infobase);
typedef void (*TavModuleProc)(void* user, const char* name);

/* ---- The library ---- */

/* Starts the manager and its plug-ins, with messages in the language of the locale. Starts are counted. */
TAV_EXPORT int32_t Tav_Initialize(uint32_t locale);
/* Ends one start; the last closes every session. */
TAV_EXPORT void Tav_Terminate(void);
/* The text of the last failure. Below it may stand where in the library it arose, as in "(113,1)". */
TAV_EXPORT const char* Tav_GetErrorA(void);
/* 1024. */
TAV_EXPORT uint32_t Tav_GetLibraryVersion(void);
/* While another computer saves an infobase in a network folder, nothing that it changes can be read. Calls
   wait for that, for minutes when the other computer sleeps. A program with windows may name a function that
   is asked again and again meanwhile: when it answers 0, the call fails with TAV_BEING_SAVED. Holds for all
   sessions until Tav_Terminate. */
TAV_EXPORT void Tav_SetWaitProc(TavWaitProc proc, void* user);
/* Does nothing. */
TAV_EXPORT void Tav_GetMemoryUsage(uint32_t first, uint32_t second);

/* ---- Sessions ---- */

TAV_EXPORT int32_t Tav_CreateSession(tagTAVSESSION** session);
/* Closes the session's infobases without saving. */
TAV_EXPORT void Tav_DestroySession(tagTAVSESSION* session);
/* Always 1. */
TAV_EXPORT int32_t Tav_ValidateSession(tagTAVSESSION* session);
/* Has every server dump its side of the session. */
TAV_EXPORT void Tav_DumpSession(tagTAVSESSION* session);
/* Makes this a content session, for good. */
TAV_EXPORT void Tav_SetContentSession(tagTAVSESSION* session);
/* The next three want a locator that names the server: "<.//>" for the one on this computer. */

/* The session's open infobases that have a file on the volume of `path`. */
TAV_EXPORT int32_t Tav_EnumInfobasesOnVolumeA(tagTAVSESSION* session, const char* locator, const char* path,
                                              TavInfobaseProc proc, void* user);
/* The names of the server's language modules, as the options of a new infobase want them. */
TAV_EXPORT int32_t Tav_EnumLanguageModulesA(tagTAVSESSION* session, const char* locator, TavModuleProc proc,
                                            void* user);
/* The file of a language module (TAV_PATH_SIZE bytes) and its two identifying numbers. */
TAV_EXPORT int32_t Tav_GetLanguageModuleInfoA(tagTAVSESSION* session, const char* locator, const char* module,
                                              char* file, uint32_t* first, uint32_t* second);

/* ---- Infobases ---- */

/* Makes an infobase and leaves it open. Its file is kept once it has been saved; a file that has its name
   already is deleted at once. Null options make a compressed infobase in the default language, those that
   TAV_INIT has made zero one that is not compressed. Only names from Tav_EnumLanguageModulesA are languages:
   any other, such as "DEU", means the default, and nothing tells. With TAVCREATE_STOP_WORDS words such as
   "the" keep no place: in a phrase each counts as one word, and may stand anywhere in the record.

   The texts of popups and notes are found in the fields "Popup" and "Note". The caller adds these, and
   writes the content of each popup and note inside its field: else [field,Note:word] finds none.

   With TAVCREATE_DEFINITIONS it takes over from `master` only the language, the flags, the engine's own
   settings and the rights, and goes on with its IDs; styles, fields and levels are the caller's to copy.
   With both that and TAVCREATE_CONTINUE it is a new edition of `master` besides: its first save finds the
   records that were there before, and gives them their old IDs and places. IDs from before that save no
   longer hold, but for those that the caller has chosen. */
TAV_EXPORT int32_t Tav_CreateInfobaseA(tagTAVSESSION* session, const char* locator,
                                       const tagTAVCREATEOPTIONSA* options, tagTAV** infobase);
/* The access of the options is only the one to begin with: an infobase that was opened for reading still
   takes changes, and gets the access for them then. `fixedAccess` forbids that. */
TAV_EXPORT int32_t Tav_OpenInfobaseA(tagTAVSESSION* session, const char* locator,
                                     const tagTAVOPENOPTIONSA* options, tagTAV** infobase);
/* Closes the infobase and whatever belongs to it. What was not saved is gone. */
TAV_EXPORT void Tav_CloseInfobase(tagTAV* infobase);
/* Deletes an infobase that nobody has open. */
TAV_EXPORT int32_t Tav_DestroyInfobaseA(tagTAVSESSION* session, const char* locator);
/* 1024 for the current format, less for an older one, 0 when the file is no infobase. */
TAV_EXPORT uint32_t Tav_GetFileVersionA(tagTAVSESSION* session, const char* locator);
/* Takes in what others have saved, and answers all queries again. Records that were made or changed in a page
   stay there until that is given a query or a description. Fails when another file has got the name, as
   a new edition by "mv": close the infobase and open it again. Where that is the master below unsaved notes,
   it fails only when these are saved. When the edition was copied over the file, as by "cp",
   each new query takes it in, or says so, in a slow network folder up to ten seconds later. But one that is
   only a little later than the open infobase counts as what others have saved: this call alone takes it in.
   What a query had found before may lead to other records until then. */
TAV_EXPORT int32_t Tav_RefreshInfobase(tagTAV* infobase);
/* The same, with progress as Tav_ChangeQueryA reports it. When it is cancelled, queries that have no new
   answer yet keep what they had found, and the call succeeds. */
TAV_EXPORT int32_t Tav_RefreshInfobaseEx(tagTAV* infobase, TavQueryProc progress, void* user);
/* Saves. Fails while a record is open, or an object with neither TAVOBJECT_READ nor TAVOBJECT_WRITE. Of all
   functions `progress` may only call those that close something. */
TAV_EXPORT int32_t Tav_CommitA(tagTAV* infobase, TavProgressProc progress, void* user);
/* Nonzero when something is not saved yet. */
TAV_EXPORT int32_t Tav_IsModified(tagTAV* infobase);
/* Brings the index up to date with the records. */
TAV_EXPORT int32_t Tav_UpdateIndexA(tagTAV* infobase, TavProgressProc progress, void* user);
TAV_EXPORT int32_t Tav_ChangePassPhraseA(tagTAV* infobase, const char* oldPhrase, const char* newPhrase);
/* Checks the stored structures; with `fast` only the pages. Wants an infobase that was opened for reading. */
TAV_EXPORT int32_t Tav_Confirm(tagTAV* infobase, int32_t fast, TavProgressProc progress, void* user);
/* Writes an optimized copy to `path`. Wants an infobase that was opened for reading. */
TAV_EXPORT int32_t Tav_OptimizeA(tagTAV* infobase, const char* path, const tagTAVOPTIMIZEOPTIONSA* options,
                                 TavProgressProc progress, void* user);
/* Merges a shadow with what its master has become; kind and options are TAVRECONCILE_. The shadow must have
   been saved. `progress` is not called. A text that both have changed then shows its versions below each
   other, each in a field: "Shadow", "Original Master", which is hidden, and "New Master". */
TAV_EXPORT int32_t Tav_ReconcileShadowA(tagTAV* infobase, uint32_t kind, uint32_t options,
                                        TavProgressProc progress, void* user);
/* The same for one record of a page. */
TAV_EXPORT int32_t Tav_ReconcileRecordA(tagTAVPAGE* page, uint32_t kind, uint32_t options, uint32_t index,
                                        uintptr_t unused1, uintptr_t unused2, uintptr_t unused3);
/* Always 1 once the manager has been started. */
TAV_EXPORT int32_t Tav_Validate(tagTAV* infobase);
/* Has the server dump its side of the infobase. */
TAV_EXPORT void Tav_Dump(tagTAV* infobase);

/* The options with which the infobase was made and opened; either may be null. */
TAV_EXPORT int32_t Tav_GetOptionsA(tagTAV* infobase, tagTAVCREATEOPTIONSA* create, tagTAVOPENOPTIONSA* open);
/* 1024 for the current format; 0 on failure. */
TAV_EXPORT uint32_t Tav_GetInfobaseVersion(tagTAV* infobase);
TAV_EXPORT int32_t Tav_GetID(tagTAV* infobase, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetUILA(tagTAV* infobase, char* locator);
/* Empty unless the infobase is a shadow. */
TAV_EXPORT int32_t Tav_GetMasterUILA(tagTAV* infobase, char* locator);
/* The language module's file (TAV_NAME_SIZE bytes), the locale and the module's identifier; each may be null.
 */
TAV_EXPORT int32_t Tav_GetLocaleA(tagTAV* infobase, char* name, uint32_t* locale, uint32_t* languageModule);
/* When the infobase was last revised, as text (128 bytes). */
TAV_EXPORT int32_t Tav_GetRevDateA(tagTAV* infobase, char* date);
/* Whether the file could be written, whatever the access of this handle. */
TAV_EXPORT int32_t Tav_IsWriteable(tagTAV* infobase, uint32_t* flag);
/* For a user who has chosen only to read: Tav_IsWriteable then says no to all who ask it of this handle. */
TAV_EXPORT int32_t Tav_SetReadOnly(tagTAV* infobase, uint32_t on);
TAV_EXPORT int32_t Tav_IsRightsManaged(tagTAV* infobase, uint32_t* flag);
TAV_EXPORT int32_t Tav_IsOpenedAsOwner(tagTAV* infobase, uint32_t* flag);
TAV_EXPORT int32_t Tav_IsBound(tagTAV* infobase, uint32_t* flag);
/* Nonzero for a shadow whose master is another than when the shadow was made or last reconciled.
   TAV_MASTER_IS_OLDER: it has a lower version. It may be an old copy, or a new edition that was begun before
   the last correction of the one before. */
TAV_EXPORT int32_t Tav_IsReconcileNeeded(tagTAV* infobase);
/* The level by which queries group their hits; zero when none. */
TAV_EXPORT int32_t Tav_GetDefPartitionID(tagTAV* infobase, tagTAVID* level);
TAV_EXPORT int32_t Tav_SetDefPartitionID(tagTAV* infobase, const tagTAVID* level);
/* Where the files stand through which several users share the infobase. */
TAV_EXPORT int32_t Tav_GetControlFilePathsA(tagTAV* infobase, char* logPath, char* lockPath);
TAV_EXPORT int32_t Tav_SetControlFilePathsA(tagTAV* infobase, const char* logPath, const char* lockPath);
TAV_EXPORT tagTAVSESSION* Tav_GetInfobaseSession(tagTAV* infobase);
/* What the user may do: bits TAV_RIGHT_. */
TAV_EXPORT uint32_t Tav_GetSecurity(tagTAV* infobase);

/* Parts of a locator "<server/second/third>path". They point into its text. */
typedef struct tagTAVTEXTPART {
  const char* text;
  uint32_t length;
} tagTAVTEXTPART;
typedef struct tagTAVUILPARTS {
  tagTAVTEXTPART server, second, third;
  tagTAVTEXTPART drive, directory, fileName, extension; /* left alone when there is no path */
} tagTAVUILPARTS;

TAV_EXPORT int32_t Tav_SplitUILA(const char* locator, tagTAVUILPARTS* parts);
/* Joins the parts, cut to the buffer; `length` is that of the text written. */
TAV_EXPORT int32_t Tav_BuildUILA(const tagTAVUILPARTS* parts, char* buffer, uint32_t size, uint32_t* length);

/* ---- Infobase events ---- */

/* Calls `proc` for every event that has a bit of the mask, on the thread that makes the change. When `proc`
   throws, the call that made the change fails, although it has done its work. */
TAV_EXPORT int32_t Tav_RegisterEventHandler(tagTAV* infobase, uint32_t mask, TavEventProc proc, void* user,
                                            tagTAVEVENT** handler);
TAV_EXPORT void Tav_UnregisterEventHandler(tagTAVEVENT* handler);
/* Returns the old mask. */
TAV_EXPORT uint32_t Tav_ChangeEventHandlerFlags(tagTAVEVENT* handler, uint32_t mask);
TAV_EXPORT int32_t Tav_GetSuspendEvents(tagTAV* infobase);
/* Events sent while suspended are lost. Resuming tells every page and handler that all may have changed. */
TAV_EXPORT void Tav_SetSuspendEvents(tagTAV* infobase, int32_t suspend);

/* ---- Styles, fields and named items ----

   Every kind has the same functions. Adding: `id` receives the item's ID and may be null; TAV_EXISTS
   when the name is taken. `wanted`, which may be null, is a wish that this engine grants to records alone:
   items and objects always get a new ID. Formats must not be null; a character format that TAV_INIT has made
   zero changes nothing. Iterators list the names that match a mask, "*" for all. Changing needs the right to
   write. */

TAV_EXPORT int32_t Tav_AddCharStyleA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                                     const tagTAVID* wanted, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveCharStyleA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameCharStyleA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateCharStyleIteratorA(tagTAV* infobase, const char* mask,
                                                tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadCharStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteCharStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetCharStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetCharStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name);

TAV_EXPORT int32_t Tav_AddLinkStyleA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                                     const tagTAVID* wanted, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveLinkStyleA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameLinkStyleA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateLinkStyleIteratorA(tagTAV* infobase, const char* mask,
                                                tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadLinkStyleA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteLinkStyleA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetLinkStyleIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetLinkStyleNameA(tagTAV* infobase, const tagTAVID* id, char* name);

TAV_EXPORT int32_t Tav_AddHighlighterA(tagTAV* infobase, const char* name, const tagTAVCHARA* format,
                                       const tagTAVID* wanted, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveHighlighterA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameHighlighterA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateHighlighterIteratorA(tagTAV* infobase, const char* mask,
                                                  tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadHighlighterA(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteHighlighterA(tagTAV* infobase, const tagTAVID* id, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetHighlighterIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetHighlighterNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* The words marked with a highlighter. */
TAV_EXPORT int32_t Tav_CreateHighlighterTermIteratorA(tagTAV* infobase, const char* name, const char* mask,
                                                      tagTAVITERATOR** iterator);

/* All three records are needed to add and to write, with every mask bit set; reading fills those given. */
TAV_EXPORT int32_t Tav_AddParaStyleA(tagTAV* infobase, const char* name, const tagTAVSTYLE* style,
                                     const tagTAVPARA* para, const tagTAVCHARA* format,
                                     const tagTAVID* wanted, tagTAVID* id);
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

/* Field types: 1 text, 2 whole number, 3 decimal number, 4 date, 5 time. */
/* Index options say what queries find in a field. Without any they find the records that have it, but no word
   or value in it. The words of every field are found as text of their record too. What was stored, which
   Tav_GetFieldIndexOptions tells, may differ from what was asked: WORDS and VALUE together mean VALUE alone,
   and other types than text always have VALUE.

   Dates and times are values in any form that the infobase's language has (Tav_GetFieldPictureA), in English
   such as 3/4/1999, 1999-03-04, March 4, 1999 and 1:30 pm. What has none of these forms is no value. */
enum {
  TAVFIELD_WORDS = 0x1,          /* the words of a text */
  TAVFIELD_VALUE = 0x2,          /* the whole text, "red rose" being one value; the number, date or time */
  TAVFIELD_OUTSIDE = 0x4,        /* what stands in the field is also found in a field around it */
  TAVFIELD_POSITIONS = 0x10,     /* phrases and nearness need no second look at the text */
  TAVFIELD_NO_STOP_WORDS = 0x20, /* words such as "the" keep no position */
  TAVFIELD_CASE = 0x40,          /* capitals count */
  TAVFIELD_YEARS_2000 = 0x80,    /* two-digit years 0 to 49 are 2000 to 2049 */
  TAVFIELD_TAGS = 0x100          /* "and" and phrases in the field mean one occurrence of it */
};
TAV_EXPORT int32_t Tav_AddFieldA(tagTAV* infobase, const char* name, uint32_t type, uint32_t indexOptions,
                                 const tagTAVCHARA* format, uint32_t flags, const tagTAVID* wanted,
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
/* One of the pictures by which values of a type are shown, from 0, and an example of it, which may be null.
   Both buffers have 2048 bytes. */
TAV_EXPORT int32_t Tav_GetFieldPictureA(tagTAV* infobase, uint32_t type, uint32_t index, char* picture,
                                        char* example);
/* The indexed words or values of a field. */
TAV_EXPORT int32_t Tav_CreateFieldTermIteratorA(tagTAV* infobase, const char* name, const char* mask,
                                                tagTAVITERATOR** iterator);

TAV_EXPORT int32_t Tav_AddGroupA(tagTAV* infobase, const char* name, const tagTAVID* wanted, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveGroupA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameGroupA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateGroupIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_GetGroupIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetGroupNameA(tagTAV* infobase, const tagTAVID* id, char* name);

TAV_EXPORT int32_t Tav_AddBookmarkA(tagTAV* infobase, const char* name, const tagTAVID* wanted, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveBookmarkA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameBookmarkA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateBookmarkIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_GetBookmarkIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetBookmarkNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* The first record of the page that holds the bookmark; `missing` is nonzero when none of the page does. */
TAV_EXPORT int32_t Tav_FindBookmark(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* missing);

TAV_EXPORT int32_t Tav_AddDestinationA(tagTAV* infobase, const char* name, const tagTAVID* wanted,
                                       tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveDestinationA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameDestinationA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateDestinationIteratorA(tagTAV* infobase, const char* mask,
                                                  tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_GetDestinationIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetDestinationNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* As for bookmarks. */
TAV_EXPORT int32_t Tav_FindDestination(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index,
                                       int32_t* missing);

/* ---- Levels ---- */

/* The new level goes right above the level named `before`. The deepest one holds the records that are no
   headings. Its ID is zero, and its name "Normal Level" or, in German infobases, "Normale Ebene". The format
   records are as for paragraph styles. */
TAV_EXPORT int32_t Tav_AddLevelA(tagTAV* infobase, const char* name, const char* before,
                                 const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* format,
                                 const tagTAVID* wanted, tagTAVID* id);
TAV_EXPORT int32_t Tav_RemoveLevelA(tagTAV* infobase, const char* name);
TAV_EXPORT int32_t Tav_RenameLevelA(tagTAV* infobase, const char* oldName, const char* newName);
TAV_EXPORT int32_t Tav_CreateLevelIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_ReadLevelA(tagTAV* infobase, const tagTAVID* id, tagTAVSTYLE* style, tagTAVPARA* para,
                                  tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_WriteLevelA(tagTAV* infobase, const tagTAVID* id, const tagTAVSTYLE* style,
                                   const tagTAVPARA* para, const tagTAVCHARA* format);
TAV_EXPORT int32_t Tav_GetLevelIDA(tagTAV* infobase, const char* name, tagTAVID* id);
TAV_EXPORT int32_t Tav_GetLevelNameA(tagTAV* infobase, const tagTAVID* id, char* name);
/* Depths count from 1. */
TAV_EXPORT int32_t Tav_GetLevelDepth(tagTAV* infobase, const tagTAVID* id, uint32_t* depth);
TAV_EXPORT int32_t Tav_GetLevelByDepth(tagTAV* infobase, uint32_t depth, tagTAVID* id);
/* Headings are listed by their words in lower case. A record's is what stands between two TXR_CUSTOM_HEADING.
 */

/* The headings right below the heading with this contents path; empty for the top. A path is the headings
   from the top, with a byte 1 between them, in any case. */
TAV_EXPORT int32_t Tav_CreateChildrenIteratorA(tagTAV* infobase, const char* path, tagTAVITERATOR** iterator);
/* The headings of one level. */
TAV_EXPORT int32_t Tav_CreateHeadingIteratorA(tagTAV* infobase, const char* level, const char* mask,
                                              tagTAVITERATOR** iterator);

/* ---- Iterators ----

   They stand on one name of a sorted list. Every move copies the name it ends on; TAV_END_OF_DATA when the
   list ends before. */

/* The indexed words that match a mask. */
TAV_EXPORT int32_t Tav_CreateTermIteratorA(tagTAV* infobase, const char* mask, tagTAVITERATOR** iterator);
/* The first name at or after `start`, which must fit the iterator's mask (else TAV_FAILED); empty for the
   first of the list. Of the headings below another one, which have the order of the text, the one most like
   `start`. */
TAV_EXPORT int32_t Tav_FindA(tagTAVITERATOR* iterator, const char* start, char* buffer);
/* `count` names after the first. */
TAV_EXPORT int32_t Tav_FirstA(tagTAVITERATOR* iterator, uint32_t count, char* buffer);
/* `count` names before the last. */
TAV_EXPORT int32_t Tav_LastA(tagTAVITERATOR* iterator, uint32_t count, char* buffer);
/* `count` + 1 names on; 0xFFFFFFFF stays. */
TAV_EXPORT int32_t Tav_NextA(tagTAVITERATOR* iterator, uint32_t count, char* buffer);
/* `count` + 1 names back; 0xFFFFFFFF stays. */
TAV_EXPORT int32_t Tav_PrevA(tagTAVITERATOR* iterator, uint32_t count, char* buffer);
TAV_EXPORT int32_t Tav_GetTermIteratorCount(tagTAVITERATOR* iterator, uint32_t* count);
TAV_EXPORT void Tav_DestroyIterator(tagTAVITERATOR* iterator);

/* ---- Objects: named bytes of a class ---- */

/* How an object is opened. Without any of these it is read where it lies. */
enum {
  TAVOBJECT_READ = 1,   /* reads a copy */
  TAVOBJECT_WRITE = 2,  /* writes a copy, empty without TAVOBJECT_READ, that is stored when closed */
  TAVOBJECT_DIRECT = 4, /* read where it lies, from front to back */
  TAVOBJECT_REPLACE = 8 /* new content, written from front to back */
};

/* Makes an object and opens it. `wanted`, which has no effect, and `id` may be null. */
TAV_EXPORT int32_t Tav_CreateObjectA(tagTAV* infobase, const char* className, const char* name, uint32_t mode,
                                     const tagTAVID* wanted, tagTAVID* id, tagTAVOBJECT** object);
TAV_EXPORT int32_t Tav_OpenObject(tagTAV* infobase, const tagTAVID* id, uint32_t mode, tagTAVOBJECT** object);
/* Stores what was written. On a failure the object keeps its old content; the handle is gone in every case.
 */
TAV_EXPORT int32_t Tav_CloseObject(tagTAVOBJECT* object);
/* `read` receives the number of bytes and may be null. */
TAV_EXPORT int32_t Tav_ReadObject(tagTAVOBJECT* object, void* buffer, uint32_t count, uint32_t* read);
TAV_EXPORT int32_t Tav_WriteObject(tagTAVOBJECT* object, const void* bytes, uint32_t count);
/* Origin: 0 the start, 1 where it stands, 2 the end. `position` receives the new offset and may be null. */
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

/* ---- Properties: named values of the infobase (type 0) or of the object `owner` (type 1) ---- */

TAV_EXPORT int32_t Tav_CreatePropertyIteratorA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                               const char* mask, tagTAVITERATOR** iterator);
/* Copies as much as fits. `read` receives the number of bytes and may be null. A missing property gives
   TAV_NOT_FOUND, an empty one TAV_END_OF_DATA. */
TAV_EXPORT int32_t Tav_ReadPropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* name,
                                     void* buffer, uint32_t bufferSize, uint32_t* read);
TAV_EXPORT int32_t Tav_GetPropertySizeA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                        const char* name, uint32_t* valueSize);
TAV_EXPORT int32_t Tav_WritePropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                      const char* name, const void* value, uint32_t valueSize);
TAV_EXPORT int32_t Tav_DestroyPropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type,
                                        const char* name);

/* ---- Binders: a query, and the pages that show what it finds ----

   docs/server_queries.md has the operators of a query and the words that describe a page. */

/* Makes a binder with one page for each description. A null query is empty, and so is one with a syntax
   error, of which nothing tells: ask what others have typed with Tav_ChangeQueryA. */
TAV_EXPORT int32_t Tav_CreateBinderA(tagTAV* infobase, const char* query, uint32_t pageCount,
                                     const char* const* descriptions, tagTAVPAGE** pages,
                                     tagTAVBINDER** binder);
TAV_EXPORT void Tav_DestroyBinder(tagTAVBINDER* binder);
/* Answers a new query. Without success the binder keeps the query it had. A syntax error is no failure: the
   result may then be that of the first operand, or empty. Look for a node of kind 0 in the query map, which
   has the message, before you trust the count. */
TAV_EXPORT int32_t Tav_ChangeQueryA(tagTAVBINDER* binder, const char* query, TavQueryProc progress,
                                    void* user);
/* The same with options (TAVQUERY_). */
TAV_EXPORT int32_t Tav_ChangeQueryExA(tagTAVBINDER* binder, const char* query, uint32_t options,
                                      TavQueryProc progress, void* user);
/* The nodes of the query with their numbers of hits, operands before their operator. */
TAV_EXPORT int32_t Tav_EnumQueryMapA(tagTAVBINDER* binder, TavQueryMapProc proc, void* user);
/* Tries a query while its text still changes. The pages follow when it ends. It runs on the caller's thread.
   Outside a content session it is only for infobases whose file the user can't write, whatever the access:
   others give TAV_FAILED and speak of a thread that did not start. It is refused while the binder has such a
   query already; until it ends, Tav_ChangeQueryA is refused on every binder of the process. */
TAV_EXPORT int32_t Tav_BeginAsyncQueryA(tagTAVBINDER* binder, const char* query, TavQueryProc progress,
                                        void* user);
/* The same with options (TAVQUERY_). */
TAV_EXPORT int32_t Tav_BeginAsyncQueryExA(tagTAVBINDER* binder, const char* query, uint32_t options,
                                          TavQueryProc progress, void* user);
/* Goes on with a new text. */
TAV_EXPORT int32_t Tav_UpdateAsyncQueryA(tagTAVBINDER* binder, const char* query);
/* Takes the last text as the binder's query, or with `cancel` goes back to the one before. */
TAV_EXPORT int32_t Tav_EndAsyncQuery(tagTAVBINDER* binder, int32_t cancel);
TAV_EXPORT tagTAV* Tav_GetBinderTav(tagTAVBINDER* binder);
/* Valid until the query changes. */
TAV_EXPORT const char* Tav_GetBinderQueryA(tagTAVBINDER* binder);

/* ---- Pages ----

   Records of a page are counted from 0. A search gives an index and a flag: 0 the record is there, negative
   it would follow that record, positive it would come before it.

   When others have deleted a record, whatever reads it fails with TAV_NOT_FOUND, and opening it with
   TAV_FAILED: call Tav_RefreshInfobase and read again. */

TAV_EXPORT int32_t Tav_AddPageA(tagTAVBINDER* binder, const char* description, tagTAVPAGE** page);
/* A page that gives texts and gets the description that it has lets go of what was changed in it, and the
   next Tav_RefreshInfobase puts its hits into a new order.

   Sends the page no event: the caller knows that count and records are new. */
TAV_EXPORT int32_t Tav_ChangePageA(tagTAVPAGE* page, const char* description);
/* The same with a procedure that is asked again and again (TAV_QUERY_WORKING), since sorting a large infobase
   may take long. -1 cancels it and leaves the page as it was. */
TAV_EXPORT int32_t Tav_ChangePageExA(tagTAVPAGE* page, const char* description, TavQueryProc progress,
                                     void* user);
TAV_EXPORT int32_t Tav_RemovePage(tagTAVPAGE* page);
TAV_EXPORT tagTAV* Tav_GetBinderPageTav(tagTAVPAGE* page);
TAV_EXPORT tagTAVBINDER* Tav_GetPageBinder(tagTAVPAGE* page);
/* Returns the length of the whole description; copies what fits unless `buffer` is null. */
TAV_EXPORT uint32_t Tav_GetPageDescriptionA(tagTAVPAGE* page, char* buffer, uint32_t size);
TAV_EXPORT int32_t Tav_GetCount(tagTAVPAGE* page, tagTAVCOUNT* count);
/* Where a record stands among the hits and in the partition. */
TAV_EXPORT int32_t Tav_GetLocation(tagTAVPAGE* page, uint32_t index, tagTAVLOCATION* location);
/* The record at an ordinal, from 1, of a list: 0 the partition, 1 its hits, 2 the hits, 3 the partition's
   hits among the hits. */
TAV_EXPORT int32_t Tav_FindLocation(tagTAVPAGE* page, uint32_t list, uint32_t ordinal, uint32_t* index,
                                    int32_t* flag);
TAV_EXPORT int32_t Tav_GetRecordID(tagTAVPAGE* page, uint32_t index, tagTAVID* id);
/* TAV_NOT_FOUND for a record that was deleted. */
TAV_EXPORT int32_t Tav_FindRecordByID(tagTAVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag);
/* Looks for a record of one page in another page of the same binder. */
TAV_EXPORT int32_t Tav_MapRecord(tagTAVPAGE* page, uint32_t index, tagTAVPAGE* other, uint32_t* otherIndex,
                                 int32_t* flag);
/* The headings above a record, from the top. */
TAV_EXPORT int32_t Tav_EnumParentsA(tagTAVPAGE* page, const tagTAVID* record, TavParentProc proc, void* user);
/* The level by which the query groups its hits; zero when none. */
TAV_EXPORT int32_t Tav_GetPagePartition(tagTAVPAGE* page, tagTAVID* level);
/* The page's records in the branch of a heading, with that itself. */
TAV_EXPORT int32_t Tav_GetPagePartitionRange(tagTAVPAGE* page, const tagTAVID* record, uint32_t* first,
                                             uint32_t* count);
/* Unfolds the contents below a heading, 0xFFFFFFFF for the root: one level, or with `depth` 1 all. */
TAV_EXPORT int32_t Tav_AddChildren(tagTAVPAGE* page, uint32_t index, uint32_t depth);
TAV_EXPORT int32_t Tav_RemoveChildren(tagTAVPAGE* page, uint32_t index);
/* Selects or clears a whole branch of the contents, 0xFFFFFFFF for all. */
TAV_EXPORT int32_t Tav_TagChildren(tagTAVPAGE* page, uint32_t index, int32_t tag);
TAV_EXPORT int32_t Tav_TagRecord(tagTAVPAGE* page, int32_t tag, uint32_t first, uint32_t count);
/* Keeps others from changing these records: other windows until they are written, other users until the next
   save. With `first` and `count` 0 other windows may change all that this page has locked, and other users
   too if no page has anything locked and nothing is unsaved. */
TAV_EXPORT int32_t Tav_LockPageRecords(tagTAVPAGE* page, uint32_t first, uint32_t count);
/* Sends records as tokens, with a TXR_RECORD_BREAK between two of them, until `proc` returns 0; the call
   succeeds all the same, so that a procedure keeps its own failure. Each record
   is whole, but others may save between two of them, so that the first ones are older than the rest. */
TAV_EXPORT int32_t Tav_ReadPageRecordsA(tagTAVPAGE* page, uint32_t first, uint32_t count, TXRPROC proc,
                                        void* user);
/* Calls `proc` for every change of the page (TAV_PAGE_), on the thread that makes it. */
TAV_EXPORT int32_t Tav_RegPageEventHandler(tagTAVPAGE* page, TavPageEventProc proc, void* user,
                                           tagTAVPAGEEVENT** handler);
TAV_EXPORT void Tav_UnregPageEventHandler(tagTAVPAGEEVENT* handler);

/* ---- Records ---- */

/* Begins a new record behind the record `after`, or with null before all others. `wanted`, which may be
   null, asks for an ID; TAV_EXISTS when it is taken. */
TAV_EXPORT int32_t Tav_CreateRecord(tagTAV* infobase, const tagTAVID* after, const tagTAVID* wanted,
                                    tagTAVRECORD** record);
/* The same as a change made in a page; `index` receives the record's place there and may be null. */
TAV_EXPORT int32_t Tav_CreatePageRecord(tagTAVPAGE* page, const tagTAVID* after, const tagTAVID* wanted,
                                        tagTAVRECORD** record, uint32_t* index);
/* Begins a new text for a record of the page. What is written replaces the whole text. Once the record is
   open, nobody else can change it until you save, and Tav_ReadPageRecordsA gives its present text: change
   that, not what was read before. See examples/garden.cpp. TAV_IN_USE while somebody else has the record: try
   again later.

   An open record can't be given up: closed without a word it is empty, and only Tav_CloseInfobase undoes
   that. To compare first, call Tav_LockPageRecords. A saved text that was shown earlier is still the present
   one if the number that came with it (TXR_VALUE_A) is the one that Tav_GetRecordVersion gives then. Open the
   record, or let it go by Tav_LockPageRecords with `first` and `count` 0. */
TAV_EXPORT int32_t Tav_OpenPageRecord(tagTAVPAGE* page, const tagTAVID* id, tagTAVRECORD** record);
TAV_EXPORT int32_t Tav_OpenRecord(tagTAVPAGE* page, const tagTAVID* id, tagTAVRECORD** record);
/* Writes one token (common/txr.h). TXR_RECORD_BREAK ends the record and begins another behind it. Of the
   tokens that stored text never holds, writers send two: TXR_LEVEL_ID makes the record a heading, and
   TXR_RECORD_ID asks for the ID of a new one, which gets another when that is taken.

   A token that is refused for what it carries (a link, note, script or control of more than 32,767 bytes, or
   with damaged popup text) is left out, and the record stays sound: go on, and it is stored without that
   token. Any other failure, such as a full disk, spoils the record: every later token fails too, and so does
   closing. */
TAV_EXPORT int32_t Tav_WriteRecordA(tagTAVRECORD* record, uint32_t token, uintptr_t a, uintptr_t b);
/* Stores the record; `id` receives its ID and may be null. What was written until then becomes its text, also
   after a failure of the caller's own. To have all of it ready before, lock the record, read it into
   Tav_BeginWriteTxr, and when it is open send that by Tav_ReadTxr. When this fails, an existing record keeps
   its old text, and a new one is not created. The handle is gone in every case. */
TAV_EXPORT int32_t Tav_CloseRecord(tagTAVRECORD* record, tagTAVID* id);
TAV_EXPORT int32_t Tav_DestroyRecord(tagTAV* infobase, const tagTAVID* id);
/* The same as a change made in a page. */
TAV_EXPORT int32_t Tav_DestroyPageRecord(tagTAVPAGE* page, const tagTAVID* id);
/* The number of the record's last change. */
TAV_EXPORT int32_t Tav_GetRecordVersion(tagTAVPAGE* page, const tagTAVID* id, uint32_t* version);
/* Tells the log drivers that records were shown, 1 copied, 2 printed. */
TAV_EXPORT int32_t Tav_LogRecord(tagTAV* infobase, uint32_t kind, const tagTAVID* id);
TAV_EXPORT int32_t Tav_LogPageRecords(tagTAVPAGE* page, uint32_t kind, uint32_t first, uint32_t count);

/* ---- Record text outside an infobase ---- */

/* Sends the stored text that `reader` delivers as tokens, until `proc` returns 0. */
TAV_EXPORT int32_t Tav_ReadTxr(tagTAVREAD* reader, TXRPROC proc, void* user);
/* Turns tokens into stored text for `writer`. */
TAV_EXPORT int32_t Tav_BeginWriteTxr(tagTAVWRITE* writer, tagTAVTXR** txr);
/* With `full` it also stores what only marks text on its way to a reader. */
TAV_EXPORT int32_t Tav_BeginWriteTxrEx(tagTAVWRITE* writer, tagTAVTXR** txr, int32_t full);
TAV_EXPORT int32_t Tav_WriteTxr(tagTAVTXR* txr, uint32_t token, uintptr_t a, uintptr_t b);
/* Writes out the rest. The handle, which may be null, is gone in every case. */
TAV_EXPORT int32_t Tav_EndWriteTxr(tagTAVTXR* txr);

/* The short form of an ID, at most 17 bytes. Both return the address behind it. */
TAV_EXPORT void* Tav_CompressID(void* buffer, const tagTAVID* id);
TAV_EXPORT const void* Tav_DecompressID(const void* bytes, tagTAVID* id);

#ifdef __cplusplus
}
#endif

#endif
