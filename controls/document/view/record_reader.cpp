/*
 * Turns the tokens that the manager sends into `Record` objects, and opens pages over all records
 * of an infobase. Both reading functions hand `BuildRecord` a callback that starts the transfer
 * into a converter. A failed transfer yields a record that shows the error, whereas `AllRecords`
 * reports its failures by throwing.
 */
#include "controls/document/view/record_reader.h"

#include "controls/document/text/token_to_record_converter.h"
#include "controls/document/view/strings.enu.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/errors/strings.enu.h"
#include "uikit/base/locale_resources.h"

namespace document {
namespace {

constexpr const char* kAllRecordsQuery = "[include:[universe][fulltext]]";

uint32_t GetFaultMessage(TokenToRecordConverter::Fault fault) {
  switch (fault) {
    case TokenToRecordConverter::Fault::kTableInTable:
      return msg::kTableInTable;
    case TokenToRecordConverter::Fault::kTableTooLarge:
      return msg::kTooManyMergedCells;
    case TokenToRecordConverter::Fault::kTooLong:
      return msg::kRecordTooLong;
    default:
      return msg::kNotEnoughMemory;
  }
}

Record BuildRecord(const std::function<int32_t(TokenToRecordConverter&)>& send) {
  TokenToRecordConverter builder;
  const int32_t result = send(builder);
  // The manager's result only counts if the converter has no fault of its own; otherwise the
  // message for that fault is shown below. The two flags let callers tell a record that is just
  // being saved, or one that no longer exists, from other errors.
  if (result != TAV_OK && builder.GetFault() == TokenToRecordConverter::Fault::kNone) {
    controls::Ctl_SetManagerError(result);
    Record record = Record::MakeError(controls::Ctl_ErrorText());
    record.isTemporary = result == TAV_BEING_SAVED;
    record.isDeleted = result == TAV_NOT_FOUND;
    return record;
  }
  std::optional<Fragment> fragment = builder.FinishFragment();
  return fragment ? std::move(fragment->front())
                  : Record::MakeError(uikit::FastString(GetFaultMessage(builder.GetFault())));
}

}  // namespace

AllRecords::AllRecords(tagTAV* infobase) {
  controls::Check(Tav_CreateBinderA(infobase, nullptr, 1, &kAllRecordsQuery, &page_, &binder_));
}

// `binder_` stays null here, which tells the destructor to remove only the page and leave the
// caller's binder alone.
AllRecords::AllRecords(tagTAVBINDER* binder) {
  controls::Check(Tav_AddPageA(binder, kAllRecordsQuery, &page_));
}

AllRecords::~AllRecords() {
  if (binder_)
    Tav_DestroyBinder(binder_);
  else
    Tav_RemovePage(page_);
}

tagTAVID AllRecords::GetIdAbove(const tagTAVID& record, uint32_t distance) const {
  tagTAVID above{};
  uint32_t index = 0;
  int32_t side = 0;
  controls::Check(Tav_FindRecordByID(page_, &record, &index, &side));
  // Without this test, `index - distance` would wrap around. From index 5, a distance of 3 gives
  // the ID at index 2, and a distance of 6 gives the zeroed ID.
  if (index >= distance) controls::Check(Tav_GetRecordID(page_, index - distance, &above));
  return above;
}

Record ReadPageRecord(tagTAVPAGE* page, uint32_t index) {
  Record record = BuildRecord([&](TokenToRecordConverter& builder) {
    return Tav_ReadPageRecordsA(page, index, 1, TokenToRecordConverter::OnToken, &builder);
  });
  // Even a damaged record needs its ID, because the view uses it to find the record again after changes. The
  // version shows later whether another user has changed the record.
  if (IsNone(record.id) && Tav_GetRecordID(page, index, &record.id) != TAV_OK) record.id = {};
  // Only error records ask for the version separately; it becomes 0 if that fails too.
  if (record.isError && Tav_GetRecordVersion(page, &record.id, &record.version) != TAV_OK) record.version = 0;
  return record;
}

// There is no page to ask here, so an error record gets no ID or version afterwards, unlike in
// `ReadPageRecord`.
Record ReadStoredText(tagTAVREAD* reader) {
  return BuildRecord([&](TokenToRecordConverter& builder) {
    return Tav_ReadTxr(reader, TokenToRecordConverter::OnToken, &builder);
  });
}

}  // namespace document
