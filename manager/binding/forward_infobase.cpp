// These functions pass calls for an infobase to its engine without changing them.
#include "manager/binding/handles.h"

using binding::ForwardToEngine;

int32_t Srv_RefreshInfobase(tagSRVTAV* tav, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RefreshInfobase, tav, version, error);
}

int32_t Srv_RefreshInfobaseEx(tagSRVTAV* tav, TavQueryProc proc, void* user, uint32_t* version, char* error) {
  if (tav && !binding::Get(tav).srv.Srv_RefreshInfobaseEx) return Srv_RefreshInfobase(tav, version, error);
  return ForwardToEngine(&SrvTable::Srv_RefreshInfobaseEx, tav, proc, user, version, error);
}

int32_t Srv_Commit(tagSRVTAV* tav, TavProgressProc progress, void* user, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Commit, tav, progress, user, version, error);
}

int32_t Srv_Rollback(tagSRVTAV* tav, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Rollback, tav, version, error);
}

int32_t Srv_UpdateIndex(tagSRVTAV* tav, TavProgressProc progress, void* user, uint32_t* version,
                        char* error) {
  return ForwardToEngine(&SrvTable::Srv_UpdateIndex, tav, progress, user, version, error);
}

int32_t Srv_ChangePassPhrase(tagSRVTAV* tav, const char* oldPhrase, const char* newPhrase, uint32_t* version,
                             char* error) {
  return ForwardToEngine(&SrvTable::Srv_ChangePassPhrase, tav, oldPhrase, newPhrase, version, error);
}

int32_t Srv_Confirm(tagSRVTAV* tav, int32_t fast, TavProgressProc progress, void* user, uint32_t* version,
                    char* error) {
  return ForwardToEngine(&SrvTable::Srv_Confirm, tav, fast, progress, user, version, error);
}

int32_t Srv_Optimize(tagSRVTAV* tav, const char* path, const tagTAVOPTIMIZEOPTIONSA* options,
                     TavProgressProc progress, void* user, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Optimize, tav, path, options, progress, user, version, error);
}

int32_t Srv_GetOptions(tagSRVTAV* tav, tagTAVCREATEOPTIONSA* create, tagTAVOPENOPTIONSA* open,
                       uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetOptions, tav, create, open, version, error);
}

void Srv_Dump(tagSRVTAV* tav) {
  ForwardToEngine(&SrvTable::Srv_Dump, tav);
}

int32_t Srv_GetInfo(tagSRVTAV* tav, tagBRIXASRVINFO* info, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetInfo, tav, info, version, error);
}

int32_t Srv_SetInfo(tagSRVTAV* tav, const tagTAVID* defaultPartition, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_SetInfo, tav, defaultPartition, version, error);
}

int32_t Srv_GetControlFilePaths(tagSRVTAV* tav, char* logPath, char* lockPath, uint32_t* version,
                                char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetControlFilePaths, tav, logPath, lockPath, version, error);
}

int32_t Srv_SetControlFilePaths(tagSRVTAV* tav, const char* logPath, const char* lockPath, uint32_t* version,
                                char* error) {
  return ForwardToEngine(&SrvTable::Srv_SetControlFilePaths, tav, logPath, lockPath, version, error);
}

int32_t Srv_ProcessInfobasePassPhrase(tagSRVTAV* tav, const char* passPhrase, tagTAVSECURE_PASSBLK* block,
                                      char* error) {
  return ForwardToEngine(&SrvTable::Srv_ProcessInfobasePassPhrase, tav, passPhrase, block, error);
}

int32_t Srv_ValidateInfobasePassPhrase(tagSRVTAV* tav, const char* passPhrase,
                                       const tagTAVSECURE_PASSBLK* block, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ValidateInfobasePassPhrase, tav, passPhrase, block, error);
}

int32_t Srv_SetRightsManagerData(tagSRVTAV* tav, const char* name, const void* data, uint32_t* version,
                                 char* error) {
  return ForwardToEngine(&SrvTable::Srv_SetRightsManagerData, tav, name, data, version, error);
}

int32_t Srv_GetRightsManagerData(tagSRVTAV* tav, char* name, void* data, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetRightsManagerData, tav, name, data, version, error);
}

int32_t Srv_ReconcileShadow(tagSRVTAV* tav, uint32_t kind, uint32_t options, TavProgressProc progress,
                            void* user, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReconcileShadow, tav, kind, options, progress, user, version, error);
}

int32_t Srv_AddLevel(tagSRVTAV* tav, const char* name, const char* before, const tagTAVSTYLE* style,
                     const tagTAVPARA* para, const tagTAVCHARA* character, const tagTAVID* wanted,
                     tagTAVID* id, uint32_t* depth, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddLevel, tav, name, before, style, para, character, wanted, id,
                         depth, version, error);
}

int32_t Srv_ReadLevelName(tagSRVTAV* tav, const char* name, tagTAVID* id, uint32_t* depth, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadLevelName, tav, name, id, depth, style, para, character, version,
                         error);
}

int32_t Srv_ReadLevelDepth(tagSRVTAV* tav, uint32_t depth, char* name, tagTAVID* id, tagTAVSTYLE* style,
                           tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadLevelDepth, tav, depth, name, id, style, para, character, version,
                         error);
}

int32_t Srv_ReadLevel(tagSRVTAV* tav, const tagTAVID* id, char* name, uint32_t* depth, tagTAVSTYLE* style,
                      tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadLevel, tav, id, name, depth, style, para, character, version,
                         error);
}

int32_t Srv_WriteLevel(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style, const tagTAVPARA* para,
                       const tagTAVCHARA* character, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteLevel, tav, id, style, para, character, version, error);
}

int32_t Srv_AddField(tagSRVTAV* tav, const char* name, uint32_t type, uint32_t indexOptions,
                     const tagTAVCHARA* character, uint32_t flags, const tagTAVID* wanted, tagTAVID* id,
                     uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddField, tav, name, type, indexOptions, character, flags, wanted, id,
                         version, error);
}

int32_t Srv_ReadFieldName(tagSRVTAV* tav, const char* name, tagTAVID* id, uint32_t* type,
                          uint32_t* indexOptions, tagTAVCHARA* character, uint32_t* flags, uint32_t* version,
                          char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadFieldName, tav, name, id, type, indexOptions, character, flags,
                         version, error);
}

int32_t Srv_ReadField(tagSRVTAV* tav, const tagTAVID* id, char* name, uint32_t* type, uint32_t* indexOptions,
                      tagTAVCHARA* character, uint32_t* flags, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadField, tav, id, name, type, indexOptions, character, flags,
                         version, error);
}

int32_t Srv_WriteField(tagSRVTAV* tav, const tagTAVID* id, const tagTAVCHARA* character, uint32_t flags,
                       uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteField, tav, id, character, flags, version, error);
}

int32_t Srv_GetFieldPictures(tagSRVTAV* tav, uint32_t type, char* buffer, uint32_t size, uint32_t* used,
                             uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetFieldPictures, tav, type, buffer, size, used, version, error);
}

int32_t Srv_AddParaStyle(tagSRVTAV* tav, const char* name, const tagTAVSTYLE* style, const tagTAVPARA* para,
                         const tagTAVCHARA* character, const tagTAVID* wanted, tagTAVID* id,
                         uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddParaStyle, tav, name, style, para, character, wanted, id, version,
                         error);
}

int32_t Srv_ReadParaStyleName(tagSRVTAV* tav, const char* name, tagTAVID* id, tagTAVSTYLE* style,
                              tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadParaStyleName, tav, name, id, style, para, character, version,
                         error);
}

int32_t Srv_ReadParaStyle(tagSRVTAV* tav, const tagTAVID* id, char* name, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* character, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadParaStyle, tav, id, name, style, para, character, version, error);
}

int32_t Srv_WriteParaStyle(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style,
                           const tagTAVPARA* para, const tagTAVCHARA* character, uint32_t* version,
                           char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteParaStyle, tav, id, style, para, character, version, error);
}

int32_t Srv_AddStyle(tagSRVTAV* tav, uint32_t kind, const char* name, const tagTAVCHARA* character,
                     const tagTAVID* wanted, tagTAVID* id, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddStyle, tav, kind, name, character, wanted, id, version, error);
}

int32_t Srv_ReadStyleName(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id,
                          tagTAVCHARA* character, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadStyleName, tav, kind, name, id, character, version, error);
}

int32_t Srv_ReadStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, char* name, tagTAVCHARA* character,
                      uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadStyle, tav, kind, id, name, character, version, error);
}

int32_t Srv_WriteStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, const tagTAVCHARA* character,
                       uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteStyle, tav, kind, id, character, version, error);
}

int32_t Srv_AddItem(tagSRVTAV* tav, uint32_t kind, const char* name, const tagTAVID* wanted, tagTAVID* id,
                    uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddItem, tav, kind, name, wanted, id, version, error);
}

int32_t Srv_GetItemID(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id, uint32_t* version,
                      char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetItemID, tav, kind, name, id, version, error);
}

int32_t Srv_GetItemName(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, char* name, uint32_t* version,
                        char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetItemName, tav, kind, id, name, version, error);
}

int32_t Srv_RemoveItem(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id, uint32_t* version,
                       char* error) {
  return ForwardToEngine(&SrvTable::Srv_RemoveItem, tav, kind, name, id, version, error);
}

int32_t Srv_RenameItem(tagSRVTAV* tav, uint32_t kind, const char* oldName, const char* newName,
                       uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RenameItem, tav, kind, oldName, newName, version, error);
}

int32_t Srv_Iterate(tagSRVTAV* tav, uint32_t kind, const char* scope, const char* pattern, const char* start,
                    uint32_t before, int32_t forward, SrvNameProc proc, void* user, uint32_t* version,
                    char* error) {
  return ForwardToEngine(&SrvTable::Srv_Iterate, tav, kind, scope, pattern, start, before, forward, proc,
                         user, version, error);
}

int32_t Srv_DestroyObject(tagSRVTAV* tav, const char* className, const char* name, uint32_t* version,
                          char* error) {
  return ForwardToEngine(&SrvTable::Srv_DestroyObject, tav, className, name, version, error);
}

int32_t Srv_RenameObject(tagSRVTAV* tav, const char* className, const char* oldName, const char* newName,
                         uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RenameObject, tav, className, oldName, newName, version, error);
}

int32_t Srv_GetObjectID(tagSRVTAV* tav, const char* className, const char* name, tagTAVID* id,
                        uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetObjectID, tav, className, name, id, version, error);
}

int32_t Srv_GetObjectName(tagSRVTAV* tav, const tagTAVID* id, char* className, char* name, uint32_t* version,
                          char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetObjectName, tav, id, className, name, version, error);
}

int32_t Srv_RemoveProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                           uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RemoveProperty, tav, owner, type, name, version, error);
}

int32_t Srv_ReadProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                         SrvPropertyProc proc, void* user, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadProperty, tav, owner, type, name, proc, user, version, error);
}

int32_t Srv_WriteProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                          const void* value, uint32_t size, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteProperty, tav, owner, type, name, value, size, version, error);
}

int32_t Srv_LogRecord(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, uint32_t* version, char* error) {
  return ForwardToEngine(&SrvTable::Srv_LogRecord, tav, kind, id, version, error);
}
