#include "engine/maintenance/infobase_optimization.h"

#include <algorithm>
#include <cstring>

#include "common/exception.h"
#include "common/message.h"
#include "engine/maintenance/infobase_copy.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

namespace {

CopySettings ReadSettings(CInfobase& source, const tagTAVOPTIMIZEOPTIONSA& options) {
  CopySettings settings{.compression = source.GetCompression()};
  if (options.flags & TAVOPTIMIZE_COMPRESSION)
    settings.compression = static_cast<uint16_t>(std::min(options.compression, 2u));
  if (settings.compression == 2)
    settings.table = static_cast<CompressionTable>(std::clamp(static_cast<int32_t>(options.table), 0, 2));
  settings.isRecompressed =
      settings.table != CompressionTable::kUnchanged || settings.compression != source.GetCompression();
  settings.isRenumbered = options.flags & TAVOPTIMIZE_RENUMBER;
  return settings;
}

// Prevents others from changing the source while it is copied. Throws msg::kNeedsExclusiveAccess if others
// are editing it. If exclusive access isn't possible for another reason, such as a read-only file or folder,
// the source is copied anyway. If somebody saves it in the meantime, the optimization starts again.
class ExclusiveSourceAccess {
 public:
  explicit ExclusiveSourceAccess(CInfobase& source)
      : file_(source.GetFileTransaction()), before_(file_.GetAccess()) {
    if (before_ >= storage::kOpenWithoutItemLocks || source.IsAccessModeFixed() ||
        !source.GetView().CanWrite())
      return;
    bool isExclusive = false;
    try {
      isExclusive = file_.ChangeAccess(storage::kOpenWithoutItemLocks);
    } catch (const CException&) {  // no lock file can be created in the folder
    }
    if (!isExclusive && source.GetView().TestUserConnections() > 0)
      CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kNeedsExclusiveAccess);
  }
  // Restores the source's original open type. Throws an exception if the source has unsaved changes. Only the
  // caller's progress procedure can have made them while the source was copied.
  void Finish() {
    if (!file_.ChangeAccess(before_)) CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
  }
  ~ExclusiveSourceAccess() {
    try {
      file_.ChangeAccess(before_);
    } catch (const CException&) {  // the file stays locked until the infobase is closed
    }
  }
  ExclusiveSourceAccess(const ExclusiveSourceAccess&) = delete;
  ExclusiveSourceAccess& operator=(const ExclusiveSourceAccess&) = delete;

 private:
  storage::CPageFileTransaction& file_;
  const storage::TAV_OPENTYPE before_;
};

void Copy(CInfobase& source, const std::string& path, const tagTAVOPTIMIZEOPTIONSA& options,
          const CopySettings& settings, OptimizationProgress& progress) {
  if (source.IsShadow())
    CException::Throw(TAV_FAILED, msg::kNotWithShadow, {common::GetMessageText(msg::kOptimizeWords)});
  storage::CPageFileTransaction& file = source.GetFileTransaction();
  if (&source.GetWorkingTransaction() != &file || source.IsNew())
    CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
  if (storage::CPageFileView::Find(path))
    CException::ThrowSystem(TAV_FAILED, platform::kSharingViolation, msg::kCannotOpen, {path});

  ExclusiveSourceAccess exclusiveAccess(source);
  storage::ENCRYPTIONINFO security;
  const bool hasSecurity = options.flags & TAVOPTIMIZE_SECURITY;
  if (hasSecurity) {
    security.mode = static_cast<int32_t>(options.encryption);
    security.passPhrase.assign(options.passPhrase,
                               strnlen(options.passPhrase, sizeof options.passPhrase - 1));
  }
  CInfobase copy(source.GetSession(), nullptr, nullptr);  // deletes its file unless it is saved
  copy.CreateCopy(source, path, hasSecurity ? &security : nullptr);
  InfobaseCopy(source, copy, settings, progress).Run();
  exclusiveAccess.Finish();
  copy.Commit(nullptr, nullptr, storage::kOpenForReading);
}

class Maintenance final : public MaintenanceService {
 public:
  void Optimize(CInfobase& source, const std::string& path, const tagTAVOPTIMIZEOPTIONSA* given,
                TavProgressProc proc, void* user) override {
    const tagTAVOPTIMIZEOPTIONSA options = given ? *given : tagTAVOPTIMIZEOPTIONSA{};
    const CopySettings settings = ReadSettings(source, options);
    OptimizationProgress progress(proc, user,
                                  settings.isRecompressed + (settings.table != CompressionTable::kUnchanged));
    progress.Start();
    if (options.flags & TAVOPTIMIZE_EXPORT)
      ExportCompressionFile(source, path);
    else
      Copy(source, path, options, settings, progress);
    progress.ReportFinished();
  }
};

[[maybe_unused]] const bool registered = [] {
  GetServiceRegistry().maintenance = &GetMaintenanceService();
  return true;
}();

}  // namespace

MaintenanceService& GetMaintenanceService() {
  static auto* const service = new Maintenance;  // never deleted: threads may still use it at exit
  return *service;
}

}  // namespace engine
