// Entry points on queries and their pages, which this engine does not have yet.
#include "common/exception.h"
#include "engine/srv.h"

namespace {

int32_t Refuse(char* error) {
  return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_NOT_POSSIBLE, 4185);
}

}  // namespace

int32_t Srv_ReconcileRecord(tagSRVPAGE*, uint32_t, uint32_t, uint32_t, uintptr_t, uintptr_t, uintptr_t,
                            uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_CreateBinder(tagSRVTAV*, const char*, uint32_t, const char* const*, SrvPageEventProc, void*,
                         tagSRVPAGE**, tagSRVBINDER**, uint32_t*, char* error) {
  return Refuse(error);
}
void Srv_DestroyBinder(tagSRVBINDER*) {}
int32_t Srv_ChangeQuery(tagSRVBINDER*, const char*, TavQueryProc, void*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_ChangeQueryEx(tagSRVBINDER*, const char*, uint32_t, TavQueryProc, void*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_EnumQueryMap(tagSRVBINDER*, TavQueryMapProc, void*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_BeginAsyncQuery(tagSRVBINDER*, const char*, TavQueryProc, void*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_BeginAsyncQueryEx(tagSRVBINDER*, const char*, uint32_t, TavQueryProc, void*, uint32_t*,
                              char* error) {
  return Refuse(error);
}
int32_t Srv_UpdateAsyncQuery(tagSRVBINDER*, const char*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_EndAsyncQuery(tagSRVBINDER*, int32_t, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_AddPage(tagSRVBINDER*, const char*, tagSRVPAGE**, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_ChangePage(tagSRVPAGE*, const char*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_RemovePage(tagSRVPAGE*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_GetPageDescription(tagSRVPAGE*, char*, uint32_t, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_FindLocation(tagSRVPAGE*, uint32_t, uint32_t, uint32_t*, int32_t*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_GetRecordID(tagSRVPAGE*, uint32_t, tagTAVID*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_FindRecordByID(tagSRVPAGE*, const tagTAVID*, uint32_t*, int32_t*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_MapRecord(tagSRVPAGE*, uint32_t, tagSRVPAGE*, uint32_t*, int32_t*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_AddChildren(tagSRVPAGE*, uint32_t, uint32_t, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_RemoveChildren(tagSRVPAGE*, uint32_t, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_TagChildren(tagSRVPAGE*, uint32_t, int32_t, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_TagRecord(tagSRVPAGE*, int32_t, uint32_t, uint32_t, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_ReadPageRecords(tagSRVPAGE*, uint32_t, uint32_t, uint32_t, SrvRecordTextProc, void*, uint32_t*,
                            char* error) {
  return Refuse(error);
}
int32_t Srv_LockPageRecords(tagSRVPAGE*, uint32_t, uint32_t, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_GetCount(tagSRVPAGE*, tagTAVCOUNT*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_GetLocation(tagSRVPAGE*, uint32_t, tagTAVLOCATION*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_EnumParents(tagSRVPAGE*, const tagTAVID*, TavParentProc, void*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_GetPagePartition(tagSRVPAGE*, tagTAVID*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_GetPagePartitionRange(tagSRVPAGE*, const tagTAVID*, uint32_t*, uint32_t*, uint32_t*,
                                  char* error) {
  return Refuse(error);
}
int32_t Srv_LogPageRecords(tagSRVPAGE*, uint32_t, uint32_t, uint32_t, uint32_t*, char* error) {
  return Refuse(error);
}
