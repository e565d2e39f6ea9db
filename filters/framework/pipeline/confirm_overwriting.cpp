#include "filters/framework/pipeline/confirm_overwriting.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "common/message.h"
#include "filters/framework/strings.enu.h"
#include "filters/kit/messages.h"
#include "filters/kit/run_files.h"
#include "platform/file_transaction.h"
#include "platform/mixed_text.h"

namespace framework {
namespace {

// Reports whether `place` or a folder between it and the chosen file is hidden, that is, has a name that
// begins with a dot. In a home folder, hidden files can start programs, so the user must confirm even new
// ones.
bool IsHidden(const std::string& place, const std::string& chosen) {
  const auto way = std::filesystem::path(place).lexically_relative(platform::GetDir(chosen));
  return std::ranges::any_of(way, [](const std::filesystem::path& step) {
    return step.native().starts_with('.') && step != "." && step != "..";
  });
}

bool IsAgreed(const flt::RunFiles& files, const std::string& place) {
  bool isAgreed = files.replaceablePaths.contains(place);
  for (size_t slash = place.find('/', 1); slash != place.npos && !isAgreed;
       slash = place.find('/', slash + 1))
    isAgreed = files.replaceablePaths.contains(place.substr(0, slash + 1));
  return isAgreed;
}

}  // namespace

int32_t ConfirmOverwriting(tagTOOLSESSION* tool, std::vector<std::string> outputPaths,
                           const std::string& chosenPath, const std::string& fileKind) {
  const flt::Messages messages(tool);
  flt::RunFiles& files = flt::GetRunFiles(tool);
  const auto refuse = [&](uint32_t reason, const std::string& path) {
    return messages.FailWithReason(TFERR_FILE, common::FormatPrintf(messages.GetString(reason), {path}));
  };
  // The question lists only the first few files. Files in the folder of the chosen one come first, because
  // there may be many pictures in subfolders.
  std::ranges::sort(outputPaths, {}, [](const std::string& place) {
    return std::pair(std::ranges::count(place, '/'), place);
  });
  std::vector<std::string> foreign, hidden;
  struct stat file;
  for (const std::string& place : outputPaths) {
    const bool exists = stat(place.c_str(), &file) == 0;
    if (exists && (files.readPaths.contains(place) || files.readFiles.contains({file.st_dev, file.st_ino})))
      return refuse(msg::kWouldReplaceSource, place);
    if (place == chosenPath) continue;
    const std::string link = platform::FindLink(place, chosenPath);
    if (!link.empty() || (exists && !S_ISREG(file.st_mode)))
      return refuse(msg::kIsNoFile, link.empty() ? place : link);
    if (IsAgreed(files, place) || platform::FileTransaction::IsCommittedFile(place)) continue;
    if (exists) foreign.push_back(place);
    if (!exists && IsHidden(place, chosenPath)) hidden.push_back(place);
  }
  if (!fileKind.empty() && !foreign.empty() && files.askUser) {
    const auto [answer, isNew] = files.answers.try_emplace(fileKind);
    if (isNew)
      answer->second = files.askUser(
          common::FormatPrintf(messages.GetString(msg::kReplaceForeignOfKind), {fileKind, foreign.front()}));
    if (!answer->second) return TFERR_CANCELLED;
    foreign.clear();
  }
  for (const auto& [question, paths] :
       {std::pair(msg::kReplaceForeign, &foreign), std::pair(msg::kMakeHidden, &hidden)}) {
    if (paths->empty() || !files.askUser) continue;
    const std::string list = platform::JoinFirstLines(*paths, messages.GetString(msg::kAndMore));
    if (!files.askUser(common::FormatPrintf(messages.GetString(question), {list}))) return TFERR_CANCELLED;
    files.replaceablePaths.insert(paths->begin(), paths->end());
  }
  return 0;
}

}  // namespace framework
