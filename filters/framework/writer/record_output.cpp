#include "filters/framework/writer/record_output.h"

#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {

int RecordOutput::Write(void* output, uint32_t token, uintptr_t a, uintptr_t b) {
  if (token == TXR_RECORD_BREAK) {
    static_cast<RecordOutput*>(output)->Break(Pointer<tagTAVID>(a));
  } else {
    static_cast<RecordOutput*>(output)->WriteToken(token, a, b);
  }
  return 1;
}

int32_t RecordOutput::Create(const tagTAVID* wanted) {
  tagTAVRECORD* record = nullptr;
  const int32_t result = Tav_CreateRecord(infobase_, IsNone(last_) ? nullptr : &last_, wanted, &record);
  if (result == TAV_OK) record_ = record;
  isSpoiled_ = false;
  return result;
}

void RecordOutput::Close() {
  if (record_ && Tav_CloseRecord(std::exchange(record_, nullptr), &last_) != TAV_OK)
    trouble_.Note(host_.FailWithManager(msg::kManagerError));
}

void RecordOutput::Break(const tagTAVID* wanted) {
  Close();
  if (trouble_.IsError()) return;
  int32_t result = Create(wanted);
  if (result == TAV_EXISTS) {
    host_.LogFailure(result, msg::kDuplicateRecordId);
    result = Create(nullptr);
  }
  if (result != TAV_OK) trouble_.Note(host_.FailWithManager(msg::kCannotCreateRecord));
}

void RecordOutput::WriteToken(uint32_t token, uintptr_t a, uintptr_t b) {
  const int32_t result = record_ ? Tav_WriteRecordA(record_, token, a, b) : TAV_OK;
  if (result == TAV_OK) return;
  trouble_.Note(result);
  if (isSpoiled_) return;
  host_.LogFailure(result, msg::kCannotWriteRecord, NameToken(host_, token));
  isSpoiled_ = token != TXR_LINK && token != TXR_NOTE;
}

}  // namespace framework::infobase
