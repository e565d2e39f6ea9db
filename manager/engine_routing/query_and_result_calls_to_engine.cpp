// These functions for binders and pages only forward a call to the engine that has opened the infobase.
#include "manager/engine_routing/engine_handle_wrappers.h"

using engine_routing::ForwardToEngine;

int32_t Srv_ReconcileRecord(tagSRVPAGE* page, uint32_t kind, uint32_t options, uint32_t index,
                            uintptr_t unused1, uintptr_t unused2, uintptr_t unused3, uint32_t* changeVersion,
                            char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReconcileRecord, page, kind, options, index, unused1, unused2,
                         unused3, changeVersion, error);
}

int32_t Srv_Find(tagSRVPAGE* page, uint32_t kind, const tagTAVID* id, uint32_t* index, int32_t* missing,
                 uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_Find, page, kind, id, index, missing, changeVersion, error);
}

int32_t Srv_ChangeQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                        uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ChangeQuery, binder, query, proc, user, changeVersion, error);
}

int32_t Srv_EnumQueryMap(tagSRVBINDER* binder, TavQueryMapProc proc, void* user, uint32_t* changeVersion,
                         char* error) {
  return ForwardToEngine(&SrvTable::Srv_EnumQueryMap, binder, proc, user, changeVersion, error);
}

int32_t Srv_BeginAsyncQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                            uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_BeginAsyncQuery, binder, query, proc, user, changeVersion, error);
}

int32_t Srv_UpdateAsyncQuery(tagSRVBINDER* binder, const char* query, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_UpdateAsyncQuery, binder, query, changeVersion, error);
}

int32_t Srv_EndAsyncQuery(tagSRVBINDER* binder, int32_t cancel, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_EndAsyncQuery, binder, cancel, changeVersion, error);
}

int32_t Srv_ChangePage(tagSRVPAGE* page, const char* description, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ChangePage, page, description, changeVersion, error);
}

int32_t Srv_ChangePageEx(tagSRVPAGE* page, const char* description, TavQueryProc proc, void* user,
                         uint32_t* changeVersion, char* error) {
  if (!engine_routing::Get(page).srv.Srv_ChangePageEx)
    return Srv_ChangePage(page, description, changeVersion, error);
  return ForwardToEngine(&SrvTable::Srv_ChangePageEx, page, description, proc, user, changeVersion, error);
}

int32_t Srv_GetPageDescription(tagSRVPAGE* page, char* buffer, uint32_t size, uint32_t* changeVersion,
                               char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetPageDescription, page, buffer, size, changeVersion, error);
}

int32_t Srv_FindLocation(tagSRVPAGE* page, uint32_t list, uint32_t ordinal, uint32_t* index, int32_t* flag,
                         uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_FindLocation, page, list, ordinal, index, flag, changeVersion, error);
}

int32_t Srv_GetRecordID(tagSRVPAGE* page, uint32_t index, tagTAVID* id, uint32_t* changeVersion,
                        char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetRecordID, page, index, id, changeVersion, error);
}

int32_t Srv_FindRecordByID(tagSRVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag,
                           uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_FindRecordByID, page, id, index, flag, changeVersion, error);
}

int32_t Srv_AddChildren(tagSRVPAGE* page, uint32_t index, uint32_t depth, uint32_t* changeVersion,
                        char* error) {
  return ForwardToEngine(&SrvTable::Srv_AddChildren, page, index, depth, changeVersion, error);
}

int32_t Srv_RemoveChildren(tagSRVPAGE* page, uint32_t index, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_RemoveChildren, page, index, changeVersion, error);
}

int32_t Srv_TagChildren(tagSRVPAGE* page, uint32_t index, int32_t tag, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_TagChildren, page, index, tag, changeVersion, error);
}

int32_t Srv_TagRecord(tagSRVPAGE* page, int32_t tag, uint32_t first, uint32_t count, uint32_t* changeVersion,
                      char* error) {
  return ForwardToEngine(&SrvTable::Srv_TagRecord, page, tag, first, count, changeVersion, error);
}

int32_t Srv_ReadPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t flags,
                            SrvRecordTextProc proc, void* user, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadPageRecords, page, first, count, flags, proc, user, changeVersion,
                         error);
}

int32_t Srv_LockPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t* changeVersion,
                            char* error) {
  return ForwardToEngine(&SrvTable::Srv_LockPageRecords, page, first, count, changeVersion, error);
}

int32_t Srv_GetCount(tagSRVPAGE* page, tagTAVCOUNT* count, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetCount, page, count, changeVersion, error);
}

int32_t Srv_GetLocation(tagSRVPAGE* page, uint32_t index, tagTAVLOCATION* location, uint32_t* changeVersion,
                        char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetLocation, page, index, location, changeVersion, error);
}

int32_t Srv_EnumParents(tagSRVPAGE* page, const tagTAVID* record, TavParentProc proc, void* user,
                        uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_EnumParents, page, record, proc, user, changeVersion, error);
}

int32_t Srv_GetPagePartition(tagSRVPAGE* page, tagTAVID* partition, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetPagePartition, page, partition, changeVersion, error);
}

int32_t Srv_GetPagePartitionRange(tagSRVPAGE* page, const tagTAVID* record, uint32_t* first, uint32_t* count,
                                  uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetPagePartitionRange, page, record, first, count, changeVersion,
                         error);
}

int32_t Srv_GetRecordVersion(tagSRVPAGE* page, const tagTAVID* id, uint32_t* recordVersion,
                             uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_GetRecordVersion, page, id, recordVersion, changeVersion, error);
}

int32_t Srv_LogPageRecords(tagSRVPAGE* page, uint32_t kind, uint32_t first, uint32_t count,
                           uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_LogPageRecords, page, kind, first, count, changeVersion, error);
}
