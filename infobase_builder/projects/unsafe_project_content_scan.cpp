#include "infobase_builder/projects/unsafe_project_content_scan.h"

#include <algorithm>
#include <filesystem>

#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/option_string.h"
#include "infobase_builder/base/filter_and_build_step_registry.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/preferences.h"
#include "platform/code_page.h"
#include "platform/file_transaction.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace infobase_builder {
namespace {

namespace fs = std::filesystem;

// The name of the transform that runs a command, and also the name of the option that contains this command
constexpr char kCommandLine[] = "CmdLine";

// Reports whether the value of an option is only a setting, not a program or file.
bool IsSwitch(const std::string& value) {
  constexpr std::string_view kSwitches[] = {"", "0", "1", "Yes", "No", "Normal", "Minimized"};
  return std::ranges::count(kSwitches, value) > 0;
}

std::string Describe(const std::string& transform, const flt::OptionBlock& block) {
  std::string text;
  const auto add = [&](const std::string& part) { text += (text.empty() ? "" : "; ") + part; };
  const bool isCommandLine = platform::EqualNoCase(GetBaseTool(transform), kCommandLine);
  if (!isCommandLine) add(transform);
  for (const flt::OptionSection& section : block.sections) {
    for (const flt::OptionEntry& entry : section.entries) {
      const bool isPlain = isCommandLine && platform::EqualNoCase(entry.name, kCommandLine);
      if (!IsSwitch(entry.text)) add(isPlain ? entry.text : entry.name + "=" + entry.text);
    }
  }
  return text.empty() ? transform : text;
}

// Something that the project does, such as running a command or writing to a folder. `given` is the text from
// the project file, and `shown` is the text in the question to the user.
//
// `given` is empty for paths that lead through a symbolic link, and for foreign sources, which came with the
// project file. Such items always need the user's confirmation.
struct Item {
  std::string given, shown;
  // "read" for sources, otherwise empty. Thus, permission to read a file doesn't count as permission to write
  // it.
  const char* use = "";
};
using Items = std::vector<Item>;

Items ListAllCommands(const tagATPROJECT& project) {
  Items commands;
  for (const tagSOURCEFILENODE& source : project.sources) {
    for (const std::string& command : ListCommands(source.options)) commands.push_back({command, command});
  }
  return commands;
}

bool IsLink(const std::string& path) {
  std::error_code missing;
  return fs::is_symlink(fs::symlink_status(path, missing));
}

// Returns the real path of a file after resolving symbolic links, which a project folder from someone else
// may contain. The file doesn't have to exist yet.
std::string Resolve(fs::path path) {
  constexpr int kMaxLinks = 40;
  std::error_code error;
  for (int links = 0; links < kMaxLinks && IsLink(path); ++links)
    path = path.parent_path() / fs::read_symlink(path, error);
  const fs::path resolved = fs::weakly_canonical(path, error);
  return error ? path : resolved;
}

// Reports whether the address consists only of a plain path, without escape sequences, a host name or
// similar.
bool IsPlainPath(std::string_view address) {
  constexpr std::string_view kPlain = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789/-._";
  return address.starts_with('/') && address.find("..") == address.npos &&
         address.find_first_not_of(kPlain) == address.npos;
}

// Returns the path of the source if the file may contain keys or passwords, and an empty string otherwise. An
// address that starts with file:// but isn't a plain path is always returned, because it is uncertain which
// file it means.
std::string FindPrivatePlace(const tagATPROJECT& project, const tagSOURCEFILENODE& source) {
  constexpr std::string_view kFileAddress = "file://";
  const bool isAddress = platform::EqualNoCase(source.path.substr(0, kFileAddress.size()), kFileAddress);
  const std::string path =
      isAddress ? source.path.substr(kFileAddress.size()) : JoinPath(project.directory, source.path);
  if (isAddress && !IsPlainPath(path)) return source.path;
  const std::string document = project.file.empty() ? JoinPath(project.directory, "") : project.file;
  for (const std::string& file :
       {path, path + "/index.html"})  // the address of a folder may mean its index page
    if (platform::IsFileHiddenFromDocument(document, file)) return isAddress ? source.path : Resolve(file);
  return {};
}

// Returns the sources that may contain keys or passwords: those from other people if `isForeign` is true,
// otherwise the user's own.
Items ListPrivateSources(const tagATPROJECT& project, bool isForeign) {
  Items places;
  for (const tagSOURCEFILENODE& source : project.sources) {
    if (source.isForeign != isForeign) continue;
    if (const std::string place = FindPrivatePlace(project, source); !place.empty())
      places.push_back({isForeign ? "" : place, place, "read"});
  }
  return places;
}

// Reports whether the path is in the project's folder and not hidden. Hidden files are excluded, because the
// project may be in the user's home folder, where hidden files control programs.
bool IsInOwnFolder(const tagATPROJECT& project, const std::string& resolved) {
  const fs::path place = fs::path(resolved).lexically_relative(Resolve(platform::GetDir(project.file)));
  return !place.empty() && std::ranges::none_of(place, [](const fs::path& part) {
    return part != "." && part.native().starts_with('.');
  });
}

// Returns the output files and folders that are specified in a source's option string.
Items ListWritten(const tagATPROJECT& project, const std::string& options) {
  constexpr std::string_view kFolders[] = {"BinaryDir", "KeepTempFilesDirectory"};
  constexpr std::string_view kNamesOfParts = "Format", kOutputFolder = "%D";
  Items places;
  for (const flt::OptionBlock& block : flt::ParseOptionString(options)) {
    for (const flt::OptionSection& section : block.sections) {
      for (const auto& [name, value] : section.entries) {
        const auto isName = [&](std::string_view other) { return platform::EqualNoCase(name, other); };
        const size_t start = value.starts_with(kOutputFolder) ? kOutputFolder.size() : 0;
        if (std::ranges::any_of(kFolders, isName))
          places.push_back({value, Resolve(JoinPath(project.directory, value))});
        // This option is a pattern for file names. Its placeholders can stand for any path, so the pattern
        // can't be resolved.
        else if (isName(kNamesOfParts) && value.find_first_of("/\\", start) != value.npos)
          places.push_back({value, value});
      }
    }
  }
  return places;
}

Items ListPlacesElsewhere(const tagATPROJECT& project) {
  const std::string intermediate = project.GetIntermediate();
  Items places = {{project.directory, project.directory},
                  {project.infobase, project.GetInfobase()},
                  {project.intermediate, intermediate},
                  {"", flt::GiveNewExtension(intermediate, "DEF")},
                  {"", ATProject_GetLogFile(project)},
                  {project.logDirectory, project.GetLogDirectory()},
                  {project.buildInfo.validatorDirectory, project.GetValidatorDirectory()}};
  for (Item& place : places) {
    const bool isLink = !platform::FindSymbolicLink(place.shown, project.directory).empty();
    // Outputs with default names are in the project's directory, so they need no check unless a link is
    // involved.
    place.shown = isLink || !place.given.empty() ? Resolve(place.shown) : "";
    if (isLink) place.given.clear();
  }
  for (const tagSOURCEFILENODE& source : project.sources) {
    for (Item& place : ListWritten(project, source.options)) places.push_back(std::move(place));
  }
  std::erase_if(
      places, [&](const Item& place) { return place.shown.empty() || IsInOwnFolder(project, place.shown); });
  return places;
}

uikit::Key AgreedKey() {
  return GetProgramKey().GetSubkey("Commands");
}

// Returns the key under which the user's consent is stored. The key includes the project's folder, because
// the same command can start a different program in another folder. If the paths can't be resolved, returns
// an empty string, which never counts as consent.
std::string ComputeDigest(const tagATPROJECT& project, const Item& item) {
  std::string file, directory;
  if (!platform::GetFullPath(project.file, &file) || !platform::GetFullPath(project.directory, &directory))
    return {};
  return ComputeTextDigest(file + '\n' + directory + '\n' + item.use + item.shown);
}

bool IsForeign(const tagATPROJECT& project, const Item& item) {
  return item.given.empty() || project.foreign.contains(item.given);
}

bool IsAgreed(const tagATPROJECT& project, const Item& item) {
  const std::string digest = ComputeDigest(project, item);
  return !digest.empty() && AgreedKey().Read(digest);
}

void Remember(const tagATPROJECT& project, const Items& agreed) {
  uikit::KeyBatch batch;
  for (const Item& item : agreed) {
    if (const std::string digest = ComputeDigest(project, item); !digest.empty())
      AgreedKey().InBatch(batch).Write(digest, project.file);
  }
  batch.Commit();  // if this fails, the question appears again next time
}

void Agree(tagATPROJECT& project, const Items& items) {
  for (const Item& item : items) project.foreign.erase(item.given);
  if (!project.file.empty()) Remember(project, items);
}

std::vector<std::string> ShowForeign(const tagATPROJECT& project, const Items& items) {
  std::set<std::string> shown;
  for (const Item& item : items)
    if (IsForeign(project, item) && !IsAgreed(project, item)) shown.insert(item.shown);
  return {shown.begin(), shown.end()};
}

}  // namespace

std::vector<std::string> ListCommands(const std::string& options) {
  std::vector<std::string> commands;
  for (const flt::OptionBlock& block : flt::ParseOptionString(options)) {
    const size_t backslash = block.name.find('\\');
    if (backslash == std::string::npos ||
        !platform::EqualNoCase(block.name.substr(0, std::size(FLTTYPE_TRANSFORM) - 1), FLTTYPE_TRANSFORM))
      continue;
    const size_t name = block.name.find_first_not_of(' ', backslash + 1);
    if (name != std::string::npos) commands.push_back(Describe(block.name.substr(name), block));
  }
  return commands;
}

void MarkForeignItems(tagATPROJECT& project) {
  for (const Items& items : {ListAllCommands(project), ListPlacesElsewhere(project)})
    for (const Item& item : items)
      if (!IsAgreed(project, item)) project.foreign.insert(item.given);
  MarkForeignSources(project);
}

void MarkForeignSources(tagATPROJECT& project) {
  for (tagSOURCEFILENODE& source : project.sources) source.isForeign = true;
}

std::vector<std::string> GetForeignCommands(const tagATPROJECT& project) {
  return ShowForeign(project, ListAllCommands(project));
}

std::vector<std::string> GetForeignSources(const tagATPROJECT& project) {
  return ShowForeign(project, ListPrivateSources(project, true));
}

std::vector<std::string> GetForeignPaths(const tagATPROJECT& project) {
  return ShowForeign(project, ListPlacesElsewhere(project));
}

void ApproveCommands(tagATPROJECT& project) {
  Agree(project, ListAllCommands(project));
}

void ApproveSources(tagATPROJECT& project) {
  Agree(project, ListPrivateSources(project, true));
  for (tagSOURCEFILENODE& source : project.sources)
    source.isForeign &= FindPrivatePlace(project, source).empty();
}

void ApprovePaths(tagATPROJECT& project) {
  Agree(project, ListPlacesElsewhere(project));
}

void RememberOwnItems(const tagATPROJECT& project) {
  if (project.file.empty()) return;
  for (Items items :
       {ListAllCommands(project), ListPrivateSources(project, false), ListPlacesElsewhere(project)}) {
    std::erase_if(items, [&](const Item& item) { return IsForeign(project, item); });
    Remember(project, items);
  }
}

}  // namespace infobase_builder
