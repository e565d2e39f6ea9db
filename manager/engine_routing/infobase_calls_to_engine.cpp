// These functions only forward a call to the engine that has opened the infobase.
#include "manager/engine_routing/engine_handle_wrappers.h"

using engine_routing::ForwardToEngine;

// The functions below follow the same pattern. ForwardToEngine takes the function from the table
// in the client's handle and passes the engine's own handle instead of the client's, so infobases
// of different formats can be open at once and each call reaches the right library. The other
// arguments are passed on unchanged: the engine writes directly to the caller's `changeVersion`
// and `error`, and its result is returned as it is.
int32_t Srv_RefreshInfobase(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RefreshInfobase, infobaseHandle, changeVersion, error);
}

// An engine may lack this function; its entry in the table is then null. The plain refresh takes
// its place, and `proc` is not called, because Srv_RefreshInfobase has no parameter for it.
int32_t Srv_RefreshInfobaseEx(tagSRVTAV* infobaseHandle, TavQueryProc proc, void* user,
                              uint32_t* changeVersion, char* error) {
  // This has to be tested here, because ForwardToEngine calls the entry without looking whether it
  // is null.
  if (infobaseHandle && !engine_routing::Get(infobaseHandle).srv.Srv_RefreshInfobaseEx)
    return Srv_RefreshInfobase(infobaseHandle, changeVersion, error);
  return ForwardToEngine(&SrvTable::Srv_RefreshInfobaseEx, infobaseHandle, proc, user, changeVersion, error);
}

// `progress` and `user` are handed over as they are, so the engine calls the client's procedure
// directly. A procedure that receives an engine's handle would need a step in between, like
// OnVolume in Srv_EnumInfobasesOnVolume.
int32_t Srv_Commit(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user, uint32_t* changeVersion,
                   char* error) {
  return ForwardToEngine(&SrvTable::Srv_Commit, infobaseHandle, progress, user, changeVersion, error);
}

// Only the engine is told. The lists of objects, records and binders in CInfobaseHndl are left
// alone, so the client's handles still exist after a rollback.
int32_t Srv_Rollback(tagSRVTAV* infobaseHandle, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Rollback, infobaseHandle, changeVersion, error);
}

// `user` is a void pointer, so the compiler would accept other pointers to data in its place. Keep
// it directly after `progress`.
int32_t Srv_UpdateIndex(tagSRVTAV* infobaseHandle, TavProgressProc progress, void* user,
                        uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_UpdateIndex, infobaseHandle, progress, user, changeVersion, error);
}

// Both phrases have the same type. Exchanging them would still compile, and the engine would take
// the new phrase for the old one.
int32_t Srv_ChangePassPhrase(tagSRVTAV* infobaseHandle, const char* oldPhrase, const char* newPhrase,
                             uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ChangePassPhrase, infobaseHandle, oldPhrase, newPhrase, changeVersion,
                         error);
}

// `fast` reaches the engine as the number that the caller gave, without being reduced to 0 or 1.
int32_t Srv_Confirm(tagSRVTAV* infobaseHandle, int32_t fast, TavProgressProc progress, void* user,
                    uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Confirm, infobaseHandle, fast, progress, user, changeVersion, error);
}

// `path` is passed on as written. It is neither converted with platform::ToNativePath nor added to
// the session's folders, as RememberFolderOf does with a file's folder.
int32_t Srv_Optimize(tagSRVTAV* infobaseHandle, const char* path, const tagTAVOPTIMIZEOPTIONSA* options,
                     TavProgressProc progress, void* user, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Optimize, infobaseHandle, path, options, progress, user,
                         changeVersion, error);
}

// Nothing is cleared before the call. If it fails, both structures hold whatever the caller or the
// engine has put there.
int32_t Srv_GetOptions(tagSRVTAV* infobaseHandle, tagTAVCREATEOPTIONSA* create, tagTAVOPENOPTIONSA* open,
                       uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetOptions, infobaseHandle, create, open, changeVersion, error);
}

// This function has neither a result nor an `error` buffer, so the caller can't learn of a
// failure.
void Srv_Dump(tagSRVTAV* infobaseHandle) {
  ForwardToEngine(&SrvTable::Srv_Dump, infobaseHandle);
}

int32_t Srv_GetInfo(tagSRVTAV* infobaseHandle, tagBRIXASRVINFO* info, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetInfo, infobaseHandle, info, changeVersion, error);
}

// This is not the counterpart of Srv_GetInfo for the whole structure: the default partition is the
// only value that it can set.
int32_t Srv_SetInfo(tagSRVTAV* infobaseHandle, const tagTAVID* defaultPartition, uint32_t* changeVersion,
                    char* error) {
  return ForwardToEngine(&SrvTable::Srv_SetInfo, infobaseHandle, defaultPartition, changeVersion, error);
}

// Neither buffer comes with a size, so the caller must provide enough room for what the engine
// stores. Both have the same type; the log comes before the lock, here and in
// Srv_SetControlFilePaths.
int32_t Srv_GetControlFilePaths(tagSRVTAV* infobaseHandle, char* logPath, char* lockPath,
                                uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetControlFilePaths, infobaseHandle, logPath, lockPath, changeVersion,
                         error);
}

int32_t Srv_SetControlFilePaths(tagSRVTAV* infobaseHandle, const char* logPath, const char* lockPath,
                                uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_SetControlFilePaths, infobaseHandle, logPath, lockPath, changeVersion,
                         error);
}

// The engine can write to `block` here, while Srv_ValidateInfobasePassPhrase takes it as const,
// next to the phrase to be checked. This layer keeps no copy of either.
int32_t Srv_ProcessInfobasePassPhrase(tagSRVTAV* infobaseHandle, const char* passPhrase,
                                      tagTAVSECURE_PASSBLK* block, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ProcessInfobasePassPhrase, infobaseHandle, passPhrase, block, error);
}

// The answer is the engine's result code, not a yes or no as in Srv_ValidateSession.
int32_t Srv_ValidateInfobasePassPhrase(tagSRVTAV* infobaseHandle, const char* passPhrase,
                                       const tagTAVSECURE_PASSBLK* block, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ValidateInfobasePassPhrase, infobaseHandle, passPhrase, block, error);
}

// `data` has no length parameter, so the caller and the engine must agree on its size beforehand.
int32_t Srv_SetRightsManagerData(tagSRVTAV* infobaseHandle, const char* name, const void* data,
                                 uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_SetRightsManagerData, infobaseHandle, name, data, changeVersion,
                         error);
}

// `name` and `data` are both filled by the engine without being told how much room there is; the
// caller must know how much to provide.
int32_t Srv_GetRightsManagerData(tagSRVTAV* infobaseHandle, char* name, void* data, uint32_t* changeVersion,
                                 char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetRightsManagerData, infobaseHandle, name, data, changeVersion,
                         error);
}

// `kind` and `options` have the same type and are not checked here, so the compiler wouldn't
// notice if they were exchanged.
int32_t Srv_ReconcileShadow(tagSRVTAV* infobaseHandle, uint32_t kind, uint32_t options,
                            TavProgressProc progress, void* user, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReconcileShadow, infobaseHandle, kind, options, progress, user,
                         changeVersion, error);
}

// Const pointers are inputs and the others receive results: `wanted` goes in, while `id` and
// `depth` come out. `name` and `before` share a type, and so do `depth` and `changeVersion`, so
// only their position tells the engine which is which.
int32_t Srv_AddLevel(tagSRVTAV* infobaseHandle, const char* name, const char* before,
                     const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* character,
                     const tagTAVID* wanted, tagTAVID* id, uint32_t* depth, uint32_t* changeVersion,
                     char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddLevel, infobaseHandle, name, before, style, para, character,
                         wanted, id, depth, changeVersion, error);
}

// Three functions read a level and differ in the key, which comes right after the handle: the name
// here, the depth in Srv_ReadLevelDepth and the ID in Srv_ReadLevel. The two values that aren't
// the key are results.
int32_t Srv_ReadLevelName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, uint32_t* depth,
                          tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                          uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadLevelName, infobaseHandle, name, id, depth, style, para,
                         character, changeVersion, error);
}

// As the key, `depth` is passed by value here, whereas the two other functions take a pointer to
// receive it. `name` is a buffer without a size.
int32_t Srv_ReadLevelDepth(tagSRVTAV* infobaseHandle, uint32_t depth, char* name, tagTAVID* id,
                           tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character,
                           uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadLevelDepth, infobaseHandle, depth, name, id, style, para,
                         character, changeVersion, error);
}

int32_t Srv_ReadLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* depth,
                      tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* character, uint32_t* changeVersion,
                      char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadLevel, infobaseHandle, id, name, depth, style, para, character,
                         changeVersion, error);
}

// The level is chosen by its ID. There is no parameter for its name or depth, so what
// Srv_ReadLevel returns can be written back only in part.
int32_t Srv_WriteLevel(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                       const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* changeVersion,
                       char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteLevel, infobaseHandle, id, style, para, character, changeVersion,
                         error);
}

// `type`, `indexOptions` and `flags` are all uint32_t, with `character` between the last two. They
// must stay in the order of the entry in SrvTable, since a mistake would compile.
int32_t Srv_AddField(tagSRVTAV* infobaseHandle, const char* name, uint32_t type, uint32_t indexOptions,
                     const tagTAVCHARA* character, uint32_t flags, const tagTAVID* wanted, tagTAVID* id,
                     uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddField, infobaseHandle, name, type, indexOptions, character, flags,
                         wanted, id, changeVersion, error);
}

// Four results have the same pointer type: `type`, `indexOptions`, `flags` and `changeVersion`.
// Exchanging two of them would give the caller wrong values without any error.
int32_t Srv_ReadFieldName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, uint32_t* type,
                          uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags,
                          uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadFieldName, infobaseHandle, name, id, type, indexOptions,
                         character, flags, changeVersion, error);
}

// Returns the same values as Srv_ReadFieldName, but the ID is the key and `name` is the buffer to
// be filled.
int32_t Srv_ReadField(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, uint32_t* type,
                      uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags,
                      uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadField, infobaseHandle, id, name, type, indexOptions, character,
                         flags, changeVersion, error);
}

// Only the character format and the flags can be written. The type and index options given to
// Srv_AddField have no parameter here.
int32_t Srv_WriteField(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVCHARA* character,
                       uint32_t flags, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteField, infobaseHandle, id, character, flags, changeVersion,
                         error);
}

// Unlike the name buffers above, this one comes with its `size`, and the engine can report back
// through `used`. Don't confuse `used` with `changeVersion`, which follows it and has the same
// type.
int32_t Srv_GetFieldPictures(tagSRVTAV* infobaseHandle, uint32_t type, char* buffer, uint32_t size,
                             uint32_t* used, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetFieldPictures, infobaseHandle, type, buffer, size, used,
                         changeVersion, error);
}

// Takes the same three formatting structures as Srv_AddLevel, but has no `before` and returns no
// depth.
int32_t Srv_AddParaStyle(tagSRVTAV* infobaseHandle, const char* name, const tagTAVSTYLE* style,
                         const tagTAVPARA* para, const tagTAVCHARA* character, const tagTAVID* wanted,
                         tagTAVID* id, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddParaStyle, infobaseHandle, name, style, para, character, wanted,
                         id, changeVersion, error);
}

// The name is the key and the ID a result; in Srv_ReadParaStyle it is the other way round.
int32_t Srv_ReadParaStyleName(tagSRVTAV* infobaseHandle, const char* name, tagTAVID* id, tagTAVSTYLE* style,
                              tagTAVPARA* para, tagTAVCHARA* character, uint32_t* changeVersion,
                              char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadParaStyleName, infobaseHandle, name, id, style, para, character,
                         changeVersion, error);
}

int32_t Srv_ReadParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* name, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadParaStyle, infobaseHandle, id, name, style, para, character,
                         changeVersion, error);
}

// The structures aren't examined here. If the caller passes null for one of them, the engine
// receives null.
int32_t Srv_WriteParaStyle(tagSRVTAV* infobaseHandle, const tagTAVID* id, const tagTAVSTYLE* style,
                           const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* changeVersion,
                           char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteParaStyle, infobaseHandle, id, style, para, character,
                         changeVersion, error);
}

// One set of functions serves several kinds of styles, told apart by `kind`. Paragraph styles have
// functions of their own, which also carry tagTAVSTYLE and tagTAVPARA.
int32_t Srv_AddStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, const tagTAVCHARA* character,
                     const tagTAVID* wanted, tagTAVID* id, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddStyle, infobaseHandle, kind, name, character, wanted, id,
                         changeVersion, error);
}

int32_t Srv_ReadStyleName(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                          tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadStyleName, infobaseHandle, kind, name, id, character,
                         changeVersion, error);
}

// `kind` is required together with the ID, so a caller that stores the ID of a style must store
// its kind too.
int32_t Srv_ReadStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, char* name,
                      tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadStyle, infobaseHandle, kind, id, name, character, changeVersion,
                         error);
}

int32_t Srv_WriteStyle(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id,
                       const tagTAVCHARA* character, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteStyle, infobaseHandle, kind, id, character, changeVersion,
                         error);
}

// Only the engine interprets `kind`, so a further kind of item needs no change in this function.
int32_t Srv_AddItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, const tagTAVID* wanted,
                    tagTAVID* id, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddItem, infobaseHandle, kind, name, wanted, id, changeVersion,
                         error);
}

// Finds the ID for a name; Srv_GetItemName does the reverse. Both need the kind.
int32_t Srv_GetItemID(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                      uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetItemID, infobaseHandle, kind, name, id, changeVersion, error);
}

int32_t Srv_GetItemName(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, char* name,
                        uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetItemName, infobaseHandle, kind, id, name, changeVersion, error);
}

// The item is chosen by its kind and name. `id` is not const: it is a result and has no part in
// the choice.
int32_t Srv_RemoveItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* name, tagTAVID* id,
                       uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RemoveItem, infobaseHandle, kind, name, id, changeVersion, error);
}

// The old name comes before the new one, as in Srv_RenameObject. Both have the same type.
int32_t Srv_RenameItem(tagSRVTAV* infobaseHandle, uint32_t kind, const char* oldName, const char* newName,
                       uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RenameItem, infobaseHandle, kind, oldName, newName, changeVersion,
                         error);
}

// The engine passes the names directly to `proc`; no list is built here. `scope`, `pattern` and
// `start` share a type, and `before` and `forward` convert to each other silently, so the order of
// these five must be kept with care.
int32_t Srv_Iterate(tagSRVTAV* infobaseHandle, uint32_t kind, const char* scope, const char* pattern,
                    const char* start, uint32_t before, int32_t forward, SrvNameProc proc, void* user,
                    uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Iterate, infobaseHandle, kind, scope, pattern, start, before, forward,
                         proc, user, changeVersion, error);
}

// Works by class and name, not by handle. An entry for the same object in the `objects` list of
// CInfobaseHndl is not removed by this call.
int32_t Srv_DestroyObject(tagSRVTAV* infobaseHandle, const char* className, const char* name,
                          uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_DestroyObject, infobaseHandle, className, name, changeVersion, error);
}

// Three strings of the same type follow each other: class, old name, new name.
int32_t Srv_RenameObject(tagSRVTAV* infobaseHandle, const char* className, const char* oldName,
                         const char* newName, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RenameObject, infobaseHandle, className, oldName, newName,
                         changeVersion, error);
}

// This adds no handle to `objects`, so the caller has nothing to close afterwards.
int32_t Srv_GetObjectID(tagSRVTAV* infobaseHandle, const char* className, const char* name, tagTAVID* id,
                        uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetObjectID, infobaseHandle, className, name, id, changeVersion,
                         error);
}

// The engine fills two buffers whose sizes it isn't told, first the class and then the name.
int32_t Srv_GetObjectName(tagSRVTAV* infobaseHandle, const tagTAVID* id, char* className, char* name,
                          uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetObjectName, infobaseHandle, id, className, name, changeVersion,
                         error);
}

// A property is identified by its owner, type and name together. The three property functions take
// them in this order.
int32_t Srv_RemoveProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                           uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RemoveProperty, infobaseHandle, owner, type, name, changeVersion,
                         error);
}

// There is no buffer for the value. The engine hands it over through `proc`, so the caller needn't
// know its size in advance.
int32_t Srv_ReadProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                         SrvPropertyProc proc, void* user, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadProperty, infobaseHandle, owner, type, name, proc, user,
                         changeVersion, error);
}

// `value` has no type of its own, so `size` must give its length. It precedes `changeVersion`,
// which is a pointer.
int32_t Srv_WriteProperty(tagSRVTAV* infobaseHandle, const tagTAVID* owner, uint32_t type, const char* name,
                          const void* value, uint32_t size, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteProperty, infobaseHandle, owner, type, name, value, size,
                         changeVersion, error);
}

// Nothing is logged in this layer; `kind` and `id` go to the engine unchecked.
int32_t Srv_LogRecord(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, uint32_t* changeVersion,
                      char* error) {
  return ForwardToEngine(&SrvTable::Srv_LogRecord, infobaseHandle, kind, id, changeVersion, error);
}
