#include "engine/index/debug_log.h"

#include <string>

#include "common/exception.h"
#include "engine/index/index_options.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

// Creates the file under the first name that isn't taken yet, so that two updates never write to the same
// file.
std::unique_ptr<CIndexLogFile> CIndexLogFile::Open() {
  if (!IsIndexLogEnabled()) return nullptr;
  constexpr int kNames = 10000;
  const std::string mask = GetIndexTempPath() + "/ndxl????.txt";
  auto log = std::make_unique<CIndexLogFile>();
  int failure = platform::kFileExists;
  for (int number = 0; number < kNames && failure == platform::kFileExists; ++number) {
    const std::string digits = std::to_string(kNames + number).substr(1);
    std::string name = mask;
    name.replace(name.rfind("????"), digits.size(), digits);
    failure = log->file_.TryOpen(platform::kOpenWrite | platform::kOpenCreateNew, name);
  }
  if (failure) CException::ThrowSystem(TAV_FAILED, failure, msg::kCannotCreateTemporaryFile, {mask});
  return log;
}

void CIndexLogFile::Write(std::string_view text) {
  if (!file_.WriteAt(size_, text.data(), text.size()))
    CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kDiskMayBeFull,
                            {text.size(), file_.GetPath()});
  size_ += text.size();
}

}  // namespace engine
