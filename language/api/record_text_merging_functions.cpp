// Exported functions for merging the texts of a record that was changed both by a reader, in their shadow
// file, and by the publisher, in the master. Each module contains its own copy of this code.
#include <memory>
#include <utility>

#include "common/exception.h"
#include "language/enu/strings.h"
#include "language/record_merging/record_version_merger.h"

using common::CException;
using language::RecordVersionMerger;

#define SRV_REC_EXPORT __attribute__((visibility("default")))

extern "C" {
SRV_REC_EXPORT SrvRec_ReconcileInit_Func SrvRec_ReconcileInit;
SRV_REC_EXPORT SrvRec_ReconcileText_Func SrvRec_ReconcileText;
SRV_REC_EXPORT SrvRec_ReconcileTerminate_Func SrvRec_ReconcileTerminate;
}

namespace {

template <class Work>
int32_t RunSafely(RECONCILECALLBACK& table, Work work) {
  try {
    work();
    return 0;
  } catch (const CException& failure) {
    const std::string text = failure.GetText();
    common::CopyErrorText(text, table.errorText, sizeof table.errorText);
    return failure.GetCode();
  } catch (const std::bad_alloc&) {
    return common::SetErrorString(table.errorText, sizeof table.errorText, TAV_FAILED, msg::kOutOfMemory);
  } catch (const std::exception& failure) {
    common::CopyErrorText(failure.what(), table.errorText, sizeof table.errorText);
    return TAV_FAILED;
  }
}

}  // namespace

int32_t SrvRec_ReconcileInit(uint32_t, uint32_t options, RECONCILECALLBACK* table) {
  table->state = nullptr;
  return RunSafely(*table,
                   [&] { table->state = std::make_unique<RecordVersionMerger>(*table, options).release(); });
}

int32_t SrvRec_ReconcileText(uint32_t, uint32_t, RECONCILECALLBACK* table) {
  return RunSafely(*table, [&] { static_cast<const RecordVersionMerger*>(table->state)->Write(*table); });
}

int32_t SrvRec_ReconcileTerminate(RECONCILECALLBACK* table) {
  delete static_cast<RecordVersionMerger*>(std::exchange(table->state, nullptr));
  return 0;
}
