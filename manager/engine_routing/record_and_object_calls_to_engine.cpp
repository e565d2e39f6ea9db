// Functions that write records, and functions that read and write objects. A record or object must be opened
// first.
#include "manager/engine_routing/system.h"

using namespace engine_routing;

int32_t Srv_CreateRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* after,
                         const tagTAVID* wanted, uint32_t* index, tagSRVRECORD** record,
                         uint32_t* changeVersion, char* error) {
  return RunApiCall(error, [&] {
    CInfobaseHndl& own = Get(infobaseHandle);
    return OpenHandle(std::make_unique<CRecordHndl>(own), own.records, record, [&](tagSRVRECORD** handle) {
      return own.srv.Srv_CreateRecord(own.handle, GetEngineHandle(page), after, wanted, index, handle,
                                      changeVersion, error);
    });
  });
}

int32_t Srv_OpenRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id, tagSRVRECORD** record,
                       uint32_t* changeVersion, char* error) {
  return RunApiCall(error, [&] {
    CInfobaseHndl& own = Get(infobaseHandle);
    return OpenHandle(std::make_unique<CRecordHndl>(own), own.records, record, [&](tagSRVRECORD** handle) {
      return own.srv.Srv_OpenRecord(own.handle, GetEngineHandle(page), id, handle, changeVersion, error);
    });
  });
}

int32_t Srv_CloseRecord(tagSRVRECORD* record, const tagTAVID* level, tagTAVID* id, int32_t keep,
                        char* error) {
  CRecordHndl& own = Get(record);
  const int32_t result = own.srv.Srv_CloseRecord(own.handle, level, id, keep, error);
  RemoveHandle(own.infobase.records, own);
  return result;
}

int32_t Srv_DestroyRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id,
                          uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_DestroyRecord, infobaseHandle, GetEngineHandle(page), id,
                         changeVersion, error);
}

int32_t Srv_WriteRecord(tagSRVRECORD* record, const void* bytes, uint32_t count, uint32_t* changeVersion,
                        char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteRecord, record, bytes, count, changeVersion, error);
}

int32_t Srv_CreateObject(tagSRVTAV* infobaseHandle, const char* className, const char* name,
                         const tagTAVID* wanted, tagTAVID* id, tagSRVOBJECT** object, uint32_t* changeVersion,
                         char* error) {
  return RunApiCall(error, [&] {
    CInfobaseHndl& own = Get(infobaseHandle);
    return OpenHandle(std::make_unique<CObjectHndl>(own), own.objects, object, [&](tagSRVOBJECT** handle) {
      return own.srv.Srv_CreateObject(own.handle, className, name, wanted, id, handle, changeVersion, error);
    });
  });
}

int32_t Srv_OpenObject(tagSRVTAV* infobaseHandle, const tagTAVID* id, uint32_t access, uint32_t* size,
                       tagSRVOBJECT** object, uint32_t* changeVersion, char* error) {
  return RunApiCall(error, [&] {
    CInfobaseHndl& own = Get(infobaseHandle);
    return OpenHandle(std::make_unique<CObjectHndl>(own), own.objects, object, [&](tagSRVOBJECT** handle) {
      return own.srv.Srv_OpenObject(own.handle, id, access, size, handle, changeVersion, error);
    });
  });
}

int32_t Srv_CloseObject(tagSRVOBJECT* object, int32_t keep, char* error) {
  CObjectHndl& own = Get(object);
  const int32_t result = own.srv.Srv_CloseObject(own.handle, keep, error);
  RemoveHandle(own.infobase.objects, own);
  return result;
}

int32_t Srv_ReadObject(tagSRVOBJECT* object, void* buffer, uint32_t count, uint32_t offset, uint32_t* read,
                       uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_ReadObject, object, buffer, count, offset, read, changeVersion,
                         error);
}

int32_t Srv_WriteObject(tagSRVOBJECT* object, const void* bytes, uint32_t count, uint32_t* changeVersion,
                        char* error) {
  return ForwardToEngine(&SrvTable::Srv_WriteObject, object, bytes, count, changeVersion, error);
}
