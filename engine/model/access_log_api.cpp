// The entry point with which clients report what their users have read.
#include "engine/model/api_call_locking_and_rollback.h"

int32_t Srv_LogRecord(tagSRVTAV* infobaseHandle, uint32_t kind, const tagTAVID* id, uint32_t* changeVersion,
                      char* error) {
  return engine::RunForReading(infobaseHandle, changeVersion, error, [&](engine::CInfobase& infobase) {
    infobase.LogRecord(kind, id ? *id : STAVID{}, "[include: [fulltext]]");
  });
}
