// Entry points that create, change and delete records.
#include "common/exception.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/global_engine_lock.h"
#include "engine/model/heading_levels.h"
#include "engine/model/record_position_reservation.h"
#include "engine/model/records.h"
#include "language/enu/strings.h"

using common::CException;
using engine::Binder;
using engine::CInfobase;
using engine::OpenRecords;
using engine::RecordPositionReservation;
using engine::RunForChanging;
using engine::RunForReading;

namespace {

CInfobase* FindInfobase(tagSRVRECORD* record) {
  return record ? &record->infobase : nullptr;
}

CInfobase* FindInfobase(tagSRVPAGE* page) {
  return page ? &engine::GetServiceRegistry().pages->GetInfobase(*page) : nullptr;
}

void Free(tagSRVRECORD* record) {
  if (!record) return;
  const engine::ServerScope lock;
  record->infobase.Get<OpenRecords>().Free(*record);
}

// Calls `make` to open a record. If others save in the meantime, `make` is called again. Records that were
// opened by unsuccessful attempts are freed.
template <class Make>
int32_t OpenHandle(tagSRVTAV* tav, tagSRVRECORD** record, uint32_t* version, char* error, Make&& make) {
  tagSRVRECORD* opened = nullptr;
  const int32_t result = RunForChanging(tav, version, error, [&](CInfobase& infobase) {
    Free(std::exchange(opened, nullptr));
    opened = &make(infobase.Get<OpenRecords>());
  });
  if (result != TAV_OK) Free(std::exchange(opened, nullptr));
  *record = opened;
  return result;
}

// Runs work that changes records, and immediately notifies the binders, which are the open queries, of each
// change. If the work then fails, all binders are refreshed, because the changes are undone.
template <class Work>
int32_t ChangeWithBinders(CInfobase* infobase, uint32_t* version, char* error, Work&& work) {
  bool wereNotified = false;
  const int32_t result = RunForChanging(infobase, version, error, [&](CInfobase& open) {
    work(open, [&](auto notify) {
      wereNotified = true;
      open.NotifyBinders(notify);
    });
  });
  if (result != TAV_OK && wereNotified)
    RunForReading(infobase, nullptr, nullptr, [](CInfobase& open) { open.RefreshBinders(); });
  return result;
}

}  // namespace

int32_t Srv_CreateRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* after,
                         const tagTAVID* wanted, uint32_t* index, tagSRVRECORD** record,
                         uint32_t* changeVersion, char* error) {
  uint32_t place = 0;
  const int32_t result =
      OpenHandle(infobaseHandle, record, changeVersion, error, [&](OpenRecords& records) -> tagSRVRECORD& {
        tagSRVRECORD& opened = records.Create(page, after ? *after : STAVID{}, wanted ? *wanted : STAVID{});
        if (page)
          place = engine::GetServiceRegistry().pages->GetIndexOfNewRecord(*page, opened.record.position,
                                                                          opened.predecessor);
        return opened;
      });
  if (index) *index = place;
  return result;
}

int32_t Srv_OpenRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id, tagSRVRECORD** record,
                       uint32_t* changeVersion, char* error) {
  return OpenHandle(infobaseHandle, record, changeVersion, error, [&](OpenRecords& records) -> tagSRVRECORD& {
    return records.Open(page, id ? *id : STAVID{});
  });
}

int32_t Srv_WriteRecord(tagSRVRECORD* record, const void* bytes, uint32_t count, uint32_t* changeVersion,
                        char* error) {
  return RunForReading(FindInfobase(record), changeVersion, error, [&](CInfobase&) {
    if (!bytes && count != 0) CException::Throw(TAV_FAILED, msg::kInvalidData);
    record->text.Append({static_cast<const uint8_t*>(bytes), count});
  });
}

int32_t Srv_CloseRecord(tagSRVRECORD* record, const tagTAVID* level, tagTAVID* id, int32_t keep,
                        char* error) {
  if (record && !keep) {
    RunForReading(&record->infobase, nullptr, nullptr,
                  [](CInfobase& infobase) { infobase.Get<RecordPositionReservation>().ResetNeighbors(); });
    Free(record);
    return TAV_OK;
  }
  const STAVID newLevel = level ? *level : STAVID{};
  const STAVID wanted = id ? *id : STAVID{};
  STAVID given{};
  const int32_t result =
      ChangeWithBinders(FindInfobase(record), nullptr, error, [&](CInfobase& infobase, auto notifyAll) {
        const auto& [position, oldLevel] = std::pair(record->record.position, record->record.level);
        const STAVID validLevel =
            infobase.Get<engine::LevelList>().LevelIdInUse(newLevel) ? newLevel : STAVID{};
        if (!record->isNew)
          notifyAll(
              [&](Binder& binder) { binder.PreUpdateRecord(record->page, position, oldLevel, validLevel); });
        const storage::CBRecord stored = infobase.Get<OpenRecords>().Store(*record, newLevel, wanted);
        notifyAll([&](Binder& binder) {
          if (record->isNew)
            binder.AddRecord(record->page, position, stored.level, record->predecessor, record->isRestored);
          else
            binder.PostUpdateRecord(record->page, position, oldLevel, stored.level);
        });
        given = stored.id;
      });
  if (id && result == TAV_OK) *id = given;
  Free(record);
  return result;
}

int32_t Srv_DestroyRecord(tagSRVTAV* infobaseHandle, tagSRVPAGE* page, const tagTAVID* id,
                          uint32_t* changeVersion, char* error) {
  const STAVID gone = id ? *id : STAVID{};
  return ChangeWithBinders(
      infobaseHandle ? infobaseHandle->infobase.get() : nullptr, changeVersion, error,
      [&](CInfobase& infobase, auto notifyAll) {
        if (infobase.Get<OpenRecords>().Find(gone))
          CException::Throw(TAV_FAILED, msg::kCannotDestroyOpenRecord,
                            {gone.serial, gone.second, gone.replicaLow, gone.replicaHigh});
        const storage::CBRecord record = engine::LockRecord(infobase, gone);
        notifyAll([&](Binder& binder) { binder.RemoveRecord(page, record.position, record.level); });
        engine::DeleteRecord(infobase, record);
        if (!IsNone(record.level)) notifyAll([](Binder& binder) { binder.OnHeadingsChanged(); });
      });
}

int32_t Srv_GetRecordVersion(tagSRVPAGE* page, const tagTAVID* id, uint32_t* recordVersion,
                             uint32_t* changeVersion, char* error) {
  return RunForReading(FindInfobase(page), changeVersion, error, [&](CInfobase& infobase) {
    const storage::CBRecord record = engine::GetRecord(infobase, id ? *id : STAVID{});
    // The client wants to know whether others have changed the record, so make sure that their changes have
    // been loaded. This is not necessary if the client has changed the record itself.
    const bool isOwnChange =
        record.source == &infobase.GetWorkingTransaction() && record.source != &infobase.GetFileTransaction();
    if (!isOwnChange) infobase.CheckStampdate();
    if (recordVersion) *recordVersion = engine::GetRecordVersion(infobase, record);
  });
}
