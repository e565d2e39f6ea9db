#include "manager/infobase_record_writer.h"

#include "manager/binder.h"

namespace manager {

CWriteRecord::CWriteRecord(CInfobase& infobase, CPage* page)
    : infobase(infobase), page_(page), sif_(&output_, &records_, common::SifMode::kStored) {
  output_.writer = records_.writer = this;
  output_.write = [](tagTAVWRITE* output, const void* bytes, uint32_t count) {
    return static_cast<Output*>(output)->writer->WriteSIF(bytes, count);
  };
  records_.recordBreak = [](tagTAVRECORDFUNC* records) {
    static_cast<Records*>(records)->writer->RecordBreak();
  };
  records_.setLevel = [](tagTAVRECORDFUNC* records, const tagTAVID* level) {
    static_cast<Records*>(records)->writer->level_ = IdOrNone(level);
  };
  records_.setId = [](tagTAVRECORDFUNC* records, const tagTAVID* id) {
    static_cast<Records*>(records)->writer->id_ = IdOrNone(id);
  };
}

void CWriteRecord::Create(const tagTAVID& previousId, const tagTAVID& requestedId, uint32_t* index) {
  uint32_t unwanted = 0;
  infobase.CallServerMarkingErrors(&SrvTable::Srv_CreateRecord, page_ ? page_->handle : nullptr, &previousId,
                                   &requestedId, index ? index : &unwanted, &handle_);
}

void CWriteRecord::Open(const tagTAVID& id) {
  infobase.CallServerMarkingErrors(&SrvTable::Srv_OpenRecord, page_ ? page_->handle : nullptr, &id, &handle_);
}

template <class Step>
bool CWriteRecord::TryStep(Step step) noexcept {
  try {
    step();
    return true;
  } catch (const common::CException& failure) {
    failure_ = failure;
  } catch (const std::exception& failure) {
    failure_ = common::CException(TAV_FAILED, failure.what());
  }
  return false;
}

void CWriteRecord::ThrowFailure() {
  if (failure_) throw common::CException(*failure_);
}

int CWriteRecord::WriteSIF(const void* bytes, uint32_t count) noexcept {
  if (count == 0) return 1;
  return TryStep(
      [&] { infobase.CallServerMarkingErrors(infobase.srv.Srv_WriteRecord, handle_, bytes, count); });
}

// Closes the record on the server. Its handle becomes invalid even if the server reports an error.
void CWriteRecord::CloseOnServer(bool keepChanges) {
  if (!handle_) return;
  char error[SRV_ERROR_SIZE] = "";
  const int32_t result =
      infobase.srv.Srv_CloseRecord(std::exchange(handle_, nullptr), &level_, &id_, keepChanges, error);
  infobase.OnRecordsChanged();
  if (!keepChanges) return;
  if (result != 0) ThrowMarkedServerError(result, error);
  infobase.isModified = true;
}

// Returns whether the page still exists. The client may have closed the page or its binder in the meantime.
bool CWriteRecord::HasPage() const {
  return std::ranges::any_of(infobase.binders, [this](const auto& binder) {
    return std::ranges::any_of(binder->pages, [this](const auto& page) { return page.get() == page_; });
  });
}

// Ends the current record, and begins a new one after it.
void CWriteRecord::RecordBreak() noexcept {
  if (failure_) return;
  TryStep([&] {
    CloseOnServer(true);
    const tagTAVID after = id_;
    level_ = {};
    id_ = {};
    if (!HasPage()) page_ = nullptr;
    Create(after, tagTAVID{}, nullptr);
  });
}

void CWriteRecord::WriteTxr(uint32_t token, uintptr_t a, uintptr_t b) {
  ThrowFailure();
  try {
    sif_.WriteTxr(token, a, b);
  } catch (const common::CException&) {
    // If the server caused the failure, throw its error. The exception that was caught here only says that
    // writing was canceled.
    ThrowFailure();
    throw;
  }
  ThrowFailure();
}

void CWriteRecord::Discard() {
  CloseOnServer(false);
}

tagTAVID CWriteRecord::Close(CWriteRecord& writer) {
  const std::unique_ptr<CWriteRecord> closed = TakeFromList(writer.infobase.writers, writer);
  try {
    closed->ThrowFailure();
    closed->sif_.Finish();
  } catch (...) {
    closed->CloseOnServer(false);
    closed->ThrowFailure();
    throw;
  }
  closed->CloseOnServer(true);
  return closed->id_;
}

namespace {

CWriteRecord& Get(tagTAVRECORD* record) {
  return GetObjectFromHandle<CWriteRecord>(record);
}

CWriteRecord& Adopt(std::unique_ptr<CWriteRecord> writer) {
  return *writer->infobase.writers.emplace_back(std::move(writer));
}

tagTAVRECORD* Create(CInfobase& infobase, CPage* page, const tagTAVID* after, const tagTAVID* wanted,
                     uint32_t* index) {
  infobase.RequireRight(TAV_RIGHT_WRITE);
  auto writer = std::make_unique<CWriteRecord>(infobase, page);
  writer->Create(IdOrNone(after), IdOrNone(wanted), index);
  return &Adopt(std::move(writer));
}

void Destroy(CInfobase& infobase, CPage* page, const tagTAVID* id) {
  infobase.RequireRight(TAV_RIGHT_WRITE);
  infobase.CallServerMarkingErrors(&SrvTable::Srv_DestroyRecord, page ? page->handle : nullptr, id);
  infobase.isModified = true;
  infobase.OnRecordsChanged();
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_CreateRecord(tagTAV* infobase, const tagTAVID* previousRecord, const tagTAVID* wantedId,
                         tagTAVRECORD** record) {
  return RunApiCall([&] { *record = Create(Get(infobase), nullptr, previousRecord, wantedId, nullptr); });
}

int32_t Tav_CreatePageRecord(tagTAVPAGE* page, const tagTAVID* previousRecord, const tagTAVID* wantedId,
                             tagTAVRECORD** record, uint32_t* index) {
  return RunApiCall([&] {
    *record = Create(Get(page).infobase, &Get(page), previousRecord, wantedId, index);
    Get(page).ClearCachedResults();
  });
}

int32_t Tav_OpenPageRecord(tagTAVPAGE* page, const tagTAVID* id, tagTAVRECORD** record) {
  return RunApiCall([&] {
    CInfobase& infobase = Get(page).infobase;
    infobase.RequireRight(kEditRights);
    auto writer = std::make_unique<CWriteRecord>(infobase, &Get(page));
    writer->Open(*id);
    *record = &Adopt(std::move(writer));
  });
}

int32_t Tav_OpenRecord(tagTAVPAGE* page, const tagTAVID* id, tagTAVRECORD** record) {
  return Tav_OpenPageRecord(page, id, record);
}

int32_t Tav_WriteRecordA(tagTAVRECORD* record, uint32_t token, uintptr_t a, uintptr_t b) {
  return RunApiCall([&] { Get(record).WriteTxr(token, a, b); });
}

int32_t Tav_CloseRecord(tagTAVRECORD* record, tagTAVID* id) {
  return RunApiCall([&] {
    const tagTAVID stored = CWriteRecord::Close(Get(record));
    if (id) *id = stored;
  });
}

int32_t Tav_DestroyRecord(tagTAV* infobase, const tagTAVID* id) {
  return RunApiCall([&] { Destroy(Get(infobase), nullptr, id); });
}

int32_t Tav_DestroyPageRecord(tagTAVPAGE* page, const tagTAVID* id) {
  return RunApiCall([&] { Destroy(Get(page).infobase, &Get(page), id); });
}

int32_t Tav_GetRecordVersion(tagTAVPAGE* page, const tagTAVID* id, uint32_t* version) {
  return RunApiCall([&] { Get(page).CallServer(&SrvTable::Srv_GetRecordVersion, id, version); });
}
