#include "filters/framework/pipeline/overwrite_confirmation.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "common/message.h"
#include "filters/framework/strings.enu.h"
#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/messages.h"
#include "platform/file_transaction.h"
#include "platform/mixed_text.h"

namespace framework {
namespace {

// Reports whether a file or one of its folders is hidden. Folders that also contain the chosen file don't
// count. Names of hidden files and folders begin with a dot. In a home folder, such files can start programs,
// so the user must confirm even new ones.
bool IsHidden(const std::string& path, const std::string& chosenPath) {
  const auto relativePath = std::filesystem::path(path).lexically_relative(platform::GetDir(chosenPath));
  return std::ranges::any_of(relativePath, [](const std::filesystem::path& component) {
    return component.native().starts_with('.') && component != "." && component != "..";
  });
}

bool MayReplace(const flt::InputAndOutputFiles& files, const std::string& path) {
  bool isAllowed = files.replaceablePaths.contains(path);
  for (size_t slash = path.find('/', 1); slash != path.npos && !isAllowed; slash = path.find('/', slash + 1))
    isAllowed = files.replaceablePaths.contains(path.substr(0, slash + 1));
  return isAllowed;
}

}  // namespace

int32_t ConfirmOverwriting(tagTOOLSESSION* tool, std::vector<std::string> outputPaths,
                           const std::string& chosenPath, const std::string& fileKind) {
  const flt::Messages messages(tool);
  flt::InputAndOutputFiles& files = flt::GetInputAndOutputFiles(tool);
  const auto fail = [&](uint32_t reason, const std::string& path) {
    return messages.FailWithReason(TFERR_FILE, common::FormatPrintf(messages.GetString(reason), {path}));
  };
  // The message box lists only the first few files. Begin with those in the folder of the chosen file,
  // because subfolders may contain many pictures.
  std::ranges::sort(outputPaths, {},
                    [](const std::string& path) { return std::pair(std::ranges::count(path, '/'), path); });
  std::vector<std::string> foreign, hidden;
  struct stat file;
  for (const std::string& path : outputPaths) {
    const bool exists = stat(path.c_str(), &file) == 0;
    if (exists && (files.readPaths.contains(path) || files.readFiles.contains({file.st_dev, file.st_ino})))
      return fail(msg::kWouldReplaceSource, path);
    if (path == chosenPath) continue;
    const std::string link = platform::FindSymbolicLink(path, chosenPath);
    if (!link.empty() || (exists && !S_ISREG(file.st_mode)))
      return fail(msg::kIsNoFile, link.empty() ? path : link);
    if (MayReplace(files, path) || platform::FileTransaction::IsCommittedFile(path)) continue;
    if (exists) foreign.push_back(path);
    if (!exists && IsHidden(path, chosenPath)) hidden.push_back(path);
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
