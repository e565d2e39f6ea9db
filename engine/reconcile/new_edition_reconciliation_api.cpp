// The engine's exported functions for reconciling shadows.
#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/reconcile/reader_note_reconciliation.h"
#include "engine/retrieval/binder_and_page_handles.h"
#include "language/enu/strings.h"

using engine::CInfobase;

int32_t Srv_ReconcileShadow(tagSRVTAV* infobaseHandle, uint32_t kind, uint32_t options, TavProgressProc,
                            void*, uint32_t* changeVersion, char* error) {
  return engine::RunForReading(infobaseHandle, changeVersion, error, [&](CInfobase& infobase) {
    engine::ReconcileShadow(infobase, kind, options);
  });
}

int32_t Srv_ReconcileRecord(tagSRVPAGE* page, uint32_t kind, uint32_t options, uint32_t index, uintptr_t,
                            uintptr_t, uintptr_t, uint32_t* changeVersion, char* error) {
  CInfobase* infobase = retrieval::GetInfobase(page);
  storage::CTumbler position;
  const int32_t result = engine::RunForChanging(infobase, changeVersion, error, [&](CInfobase& open) {
    if (!retrieval::GetUpToDate(*page).GetVisibleRecords().ReadAt(index, position))
      common::CException::Throw(TAV_END_OF_DATA, msg::kEndOfData);
    engine::ReconcileRecord(open, kind, options, position);
  });
  // Notify all views of search results, including the one from which this function was called, because the
  // client hasn't written the new text itself. A view may also display which records still need to be
  // reconciled.
  if (result == TAV_OK)
    engine::RunForReading(infobase, nullptr, nullptr, [&](CInfobase& open) {
      open.NotifyBinders([&](engine::Binder& binder) { binder.PostUpdateRecord(nullptr, position, {}, {}); });
      open.RefreshBinders();
    });
  return result;
}
