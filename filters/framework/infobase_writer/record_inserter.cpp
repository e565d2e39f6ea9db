/*
 * Turns a stream of tokens into records, each created with the ID of the one before it. A break
 * closes the open record and creates the next, and other tokens are written to the open record.
 * Close must come before Create, because it fills in the lastId_ that Create passes on.
 */
#include "filters/framework/infobase_writer/record_inserter.h"

#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {

int RecordInserter::Write(void* output, uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  if (token == TXR_RECORD_BREAK) {
    static_cast<RecordInserter*>(output)->Break(ToPointer<tagTAVID>(firstArgument));
  } else {
    static_cast<RecordInserter*>(output)->WriteToken(token, firstArgument, secondArgument);
  }
  return 1;
}

int32_t RecordInserter::Create(const tagTAVID* requestedId) {
  tagTAVRECORD* record = nullptr;
  const int32_t result =
      Tav_CreateRecord(infobase_, IsNone(lastId_) ? nullptr : &lastId_, requestedId, &record);
  if (result == TAV_OK) record_ = record;
  hasFailed_ = false;
  return result;
}

void RecordInserter::Close() {
  if (record_ && Tav_CloseRecord(std::exchange(record_, nullptr), &lastId_) != TAV_OK)
    pendingResult_.Note(host_.FailWithManagerError(msg::kManagerError));
}

void RecordInserter::Break(const tagTAVID* requestedId) {
  Close();
  // After a stored error, record_ stays null, so WriteToken drops all tokens that follow without
  // further messages.
  if (pendingResult_.IsError()) return;
  int32_t result = Create(requestedId);
  if (result == TAV_EXISTS) {
    host_.LogFailure(result, msg::kDuplicateRecordId);
    // If the requested ID is taken, only the ID is given up: the record is created without a
    // requested ID.
    result = Create(nullptr);
  }
  if (result != TAV_OK) pendingResult_.Note(host_.FailWithManagerError(msg::kCannotCreateRecord));
}

void RecordInserter::WriteToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  const int32_t result = record_ ? Tav_WriteRecordA(record_, token, firstArgument, secondArgument) : TAV_OK;
  if (result == TAV_OK) return;
  pendingResult_.Note(result);
  if (hasFailed_) return;
  host_.LogFailure(result, msg::kCannotWriteRecord, GetTokenName(host_, token));
  hasFailed_ = token != TXR_LINK && token != TXR_NOTE;
}

}  // namespace framework::infobase
