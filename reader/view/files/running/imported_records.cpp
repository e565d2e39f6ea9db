/*
 * Writes what an import session delivers into one newly created record of a page, and removes that
 * record if nothing was written. A Target carries the record and the first failure from the
 * session's callback back to the caller. The order is fixed: create, lock, run the session, close,
 * and destroy if empty.
 */
#include "reader/view/files/running/imported_records.h"

#include "reader/view/files/running/sessions.h"

namespace reader {
namespace {

// A new infobase has no text, or one empty record, and takes the look of what comes first.
bool HasText(tagTAVPAGE* page) {
  tagTAVCOUNT count{sizeof count};
  return Tav_GetCount(page, &count) == 0 && count.partition > 1;
}

struct Target {
  tagTAVRECORD* record = nullptr;
  bool hasContent = false;
  std::optional<std::string> failure;  // the first, since later ones only follow from it

  void Fail(const char* text) {
    if (!failure) failure = text;
  }
};

int TavView_ImportTxrProc(void* context, uint32_t token, uintptr_t a, uintptr_t b) {
  auto* target = static_cast<Target*>(context);
  if (Tav_WriteRecordA(target->record, token, a, b) != 0) {
    target->Fail(Tav_GetErrorA());
    return 0;
  }
  // Set after a successful write, so a record whose first write fails still counts as empty.
  target->hasContent = true;
  return 1;
}

// The session writes until it has ended.
void Run(tagTOOLSESSION* tools, const char* options, tagTAV* infobase,
         const std::function<int32_t(tagFLTSESSION*)>& read, Target* target) {
  tagFLTSESSION* begun = nullptr;
  if (TavFlt_BeginImportSessionA(tools, options, infobase, TavView_ImportTxrProc, target, &begun) != 0)
    return target->Fail(TavFlt_GetErrorA());
  const FilterSession session(begun);
  int32_t result = read(begun);
  // The output is closed only if reading succeeded, and Cancel is not reported as a failure.
  if (result == 0) result = TavFlt_CloseOutputFile(begun);
  if (result != 0 && result != TFERR_CANCELLED) target->Fail(TavFlt_GetErrorA());
}

}  // namespace

std::optional<std::string> ImportRecords(tagTOOLSESSION* tools, tagTAVPAGE* page, const tagTAVID* after,
                                         const std::function<int32_t(tagFLTSESSION*)>& read) {
  Target target;
  // Asked before the new record is created, so that it isn't counted as existing text.
  const char* const options = HasText(page) ? "{Options:KeepLevels=1}" : nullptr;
  uint32_t index = 0;
  if (Tav_CreatePageRecord(page, after, nullptr, &target.record, &index) != 0) return Tav_GetErrorA();
  if (Tav_LockPageRecords(page, index, 1) != 0) {
    target.Fail(Tav_GetErrorA());
  } else {
    Run(tools, options, Tav_GetBinderPageTav(page), read, &target);
  }
  tagTAVID id;
  // Closing yields the ID that destroying needs, so a failed close skips the removal.
  if (Tav_CloseRecord(target.record, &id) != 0 ||
      (!target.hasContent && Tav_DestroyPageRecord(page, &id) != 0))
    target.Fail(Tav_GetErrorA());
  return target.failure;
}

}  // namespace reader
