// Entry points that this engine does not have yet.
#include "common/exception.h"
#include "engine/srv.h"

namespace {

// Fails both reconcile calls the same way, passing code 4185 and the caller's `error` buffer to
// SetErrorString and returning its result.
int32_t Refuse(char* error) {
  return common::SetErrorString(error, SRV_ERROR_SIZE, TAV_NOT_POSSIBLE, 4185);
}

}  // namespace

// The progress callback is never called, and nothing is written through the uint32_t pointer.
int32_t Srv_ReconcileShadow(tagSRVTAV*, uint32_t, uint32_t, TavProgressProc, void*, uint32_t*, char* error) {
  return Refuse(error);
}
int32_t Srv_ReconcileRecord(tagSRVPAGE*, uint32_t, uint32_t, uint32_t, uintptr_t, uintptr_t, uintptr_t,
                            uint32_t*, char* error) {
  return Refuse(error);
}
