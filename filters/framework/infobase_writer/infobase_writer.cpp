/*
 * Passes filter codes on to an `ImportedDocumentWriter`, which exists only while an output is
 * open, and manages the infobase behind it. `Open` creates that infobase under a temporary path
 * and stores it in `ownedInfobase_`; an import gets it from the caller and leaves that pointer
 * null. `Close` finishes the writer in both cases, but commits and closes only an owned infobase.
 * The writer uses the infobase handle, so it is destroyed before the handle is closed.
 */
#include "filters/framework/infobase_writer/infobase_writer.h"

#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/strings.enu.h"

namespace framework::infobase {
namespace {

// Values of the option "EmptyRec". It specifies what happens if a filter begins a new record while the
// current one is still empty.
enum : int32_t { kEmptyIgnores = 0, kEmptyBeginsRecord = 1, kEmptyEndsParagraph = 2, kEmptyEndsLine = 3 };

// `kEmptyBeginsRecord` and unknown values both give `TF_RECORD_NEW`, so a wrong option behaves
// like the default.
TFCODE GetEmptyRecordCode(int32_t option) {
  switch (option) {
    case kEmptyIgnores:
      return TF_NONE;
    case kEmptyEndsParagraph:
      return TF_END_PARA;
    case kEmptyEndsLine:
      return TF_END_LINE;
    default:
      return TF_RECORD_NEW;
  }
}

}  // namespace

InfobaseWriter::InfobaseWriter(const flt::FilterStartInfo& start) : CToFilter(start), host_(start.session) {
  // `Open` needs the manager to create infobases, so its absence is reported before any output
  // begins.
  if (!Tool()->manager) flt::Fail(TFERR_NO_MANAGER);
}

InfobaseWriter::InfobaseWriter(const flt::FilterStartInfo& start, tagTAV* infobase, TXRPROC proc,
                               void* context)
    : CToFilter(start), host_(start.session) {
  if (!infobase) flt::Fail(TFERR_PARAMETER);
  // This is just the default. The option "Target" overrides it in `ReadOptions`.
  const flt::ImportTarget defaultTarget = proc ? flt::ImportTarget::kEmpty : flt::ImportTarget::kNewBook;
  if (const int32_t result =
          writer_.emplace(host_, infobase, ReadOptions(defaultTarget), proc, context).Start()) {
    FailWithReason(result, Tav_GetErrorA());
    flt::Fail(host_.LogFailure(result, msg::kCannotCreateRecord));
  }
  // `Close` destroys the writer, but the session still holds these functions. They therefore test
  // `writer_`, and without a writer they accept all levels and report no error.
  Session()->acceptsLevel = [this](const char* name) { return !writer_ || writer_->AcceptsLevel(name); };
  Session()->checkLevel = [this](const char* name) { return writer_ ? writer_->CheckLevel(name) : 0; };
}

int32_t InfobaseWriter::Open(const std::string& path) {
  // An error from the previous output is returned here, and the new output isn't begun.
  if (const int32_t result = Close()) return result;
  std::string temporaryPath;
  if (const int32_t result = GetTemporaryPath(path, &temporaryPath)) return result;
  tagTAV* created = nullptr;
  if (Tav_CreateInfobaseA(Tool()->manager, temporaryPath.c_str(), nullptr, &created) == TAV_OK) {
    ownedInfobase_ = created;
    if (writer_.emplace(host_, ownedInfobase_, ReadOptions(flt::ImportTarget::kNewBook)).Start() == TAV_OK)
      return 0;
  }
  host_.LogFailure(TFERR_FILE, msg::kCannotOpenFile, path);
  writer_.reset();
  if (ownedInfobase_) Tav_CloseInfobase(std::exchange(ownedInfobase_, nullptr));
  return TFERR_FILE;
}

int32_t InfobaseWriter::WriteCode(const flt::Code& code) {
  return writer_ ? writer_->WriteCode(code.code, code.data, code.number) : TavFltWriteCode(code);
}

int32_t InfobaseWriter::Close() {
  int32_t result = 0;
  if (writer_) result = writer_->FinishOutput(Tool()->buildInfo ? Tool()->buildInfo->title.c_str() : nullptr);
  writer_.reset();
  // An infobase that belongs to the caller is neither committed nor closed here.
  if (!ownedInfobase_) return result;
  // If the output is going to be discarded, don't save it, because saving also builds the index and can take
  // long.
  if (Session()->outcome != FLTOUTCOME_DISCARDED && Tav_CommitA(ownedInfobase_, nullptr, nullptr) != TAV_OK) {
    const int32_t error = host_.FailWithManagerError(msg::kManagerError);
    // The first error wins: a failed commit is returned only if finishing the output succeeded.
    if (result == 0) result = error;
  }
  // The infobase is closed even if the commit failed. Clearing the pointer makes a second `Close`,
  // such as the one in the destructor, harmless.
  Tav_CloseInfobase(std::exchange(ownedInfobase_, nullptr));
  return result;
}

ImportedDocumentWriter::Options InfobaseWriter::ReadOptions(flt::ImportTarget defaultTarget) const {
  return {.recordCode = flt::FltOptGetUlNum(Options(), "RecNewRemap", 0),
          .emptyRecordCode = GetEmptyRecordCode(flt::FltOptGetInt(Options(), "EmptyRec", kEmptyBeginsRecord)),
          .mergesLevels = flt::FltOptGetInt(Options(), "MergeLevels", 0) != 0,
          .target =
              flt::ImportTarget{flt::FltOptGetInt(Options(), "Target", static_cast<int32_t>(defaultTarget))}};
}

}  // namespace framework::infobase
