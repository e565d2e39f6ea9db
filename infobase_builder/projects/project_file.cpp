#include "infobase_builder/projects/project_file.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

#include "app_framework/documents/file_reading_and_saving.h"
#include "filters/kit/option_string.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/projects/filter_selection.h"
#include "infobase_builder/projects/project_file_tokens_and_includes.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "uikit/base/system_error_text.h"

namespace infobase_builder {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view kAbsoluteGuard = "/.", kRelativeGuard = "./";

std::string_view WithoutGuard(std::string_view line) {
  const bool isGuarded =
      line.starts_with("/./") || (line.starts_with(kRelativeGuard) && line.size() > 2 && line[2] != '/');
  return line.substr(isGuarded ? kAbsoluteGuard.size() : 0);
}

std::string WithGuard(const std::string& path) {
  const bool isPlain = !IsOption(path) && !path.starts_with('@') && WithoutGuard(path) == path &&
                       path.find_first_of(kWhiteSpace) != 0;
  return isPlain ? path : std::string(path.starts_with('/') ? kAbsoluteGuard : kRelativeGuard) + path;
}

// Converts a name from a project file. Names are written in UTF-8, like the paths in the same file;
// otherwise, no editor could display both. Older files contain names in Windows-1252.
std::string ReadName(const std::string& value) {
  return platform::IsUtf8(value) ? platform::FromUtf8(value) : value;
}
std::string WriteName(const std::string& name) {
  return platform::ToUtf8(name);
}

// Converts the names in an option string. A string that contains only ASCII is returned unchanged, so that
// its blanks are preserved.
std::string ConvertOptions(const std::string& options, std::string (*convert)(const std::string&)) {
  return std::ranges::all_of(options, [](char c) { return c > 0; }) ? options
                                                                    : flt::ConvertNames(options, convert);
}

// Comments that the program itself writes above each section of the file, in the user's language
constexpr uint32_t kHeads[] = {msg::kProjectTitle, msg::kProjectInfobase, msg::kProjectSettings,
                               msg::kProjectSource};

// Reports whether a comment was written by a person and not by this program.
bool IsRemark(std::string_view comment) {
  SkipWhiteSpace(comment);
  return !comment.empty() &&
         std::ranges::none_of(kHeads, [name = ReadName(std::string(comment))](uint32_t head) {
           return std::ranges::count(GetMessageTranslations(head), name) != 0;
         });
}

// Reads the lines of a project file. Filters are assigned to the sources only after all lines have been read.
// Detecting a filter requires the path of the source, and a later line may still change its folder.
class Parser {
 public:
  explicit Parser(tagATPROJECT& project) : project_(project) {}

  bool Read(std::string_view name) {
    return includes_.Read(name, [this](std::string_view text) { return ParseParameters(text); });
  }

  const std::vector<tagSOURCEFILENODE>& GetSources() const { return sources_; }
  // Returns the filters whose settings have changed since the project was saved.
  const std::set<std::string>& GetChangedFilters() const { return changedFilters_; }

 private:
  bool ParseParameters(std::string_view text) {
    std::string options;
    for (SkipWhiteSpace(text); !text.empty(); SkipWhiteSpace(text)) {
      if (IsOption(text.substr(0, text.find_first_of(kLineEnds)))) {
        text.remove_prefix(1);
        ParseOption(text, &options);
      } else if (text.starts_with('@')) {
        project_.isHandwritten = true;
        text.remove_prefix(1);
        SkipWhiteSpace(text);
        if (!text.empty() && !Read(CopyTillEOL(text))) return false;
      } else {
        sources_.push_back(
            {std::string(WithoutGuard(CopyTillEOL(text))), filter_, std::exchange(options, {})});
      }
    }
    return true;
  }

  void ParseOption(std::string_view& text, std::string* options) {
    SkipWhiteSpace(text);
    if (text.empty()) return;
    const char letter = text.front(), capital = platform::ToUpper(letter);
    text.remove_prefix(1);
    if (letter != '/') SkipWhiteSpace(text);
    if (text.empty() || capital == 'L' || letter == '@') return;
    const std::string value(CopyTillEOL(text));
    if (capital == 'F') {
      filter_ = ReadName(value).substr(0, kMaxNameLength);
      options->clear();
    } else if (capital == 'S') {
      const std::string own = GetSettingsDigest(filter_, FLTTYPE_FROM);
      if (!own.empty() && own != value) changedFilters_.insert(filter_);
    } else if (capital == 'O') {
      *options = ConvertOptions(value, ReadName);
    } else if (capital == 'T') {
      project_.title = ReadName(value).substr(0, kMaxTitleLength);
      project_.buildInfo.title = letter == 'T' ? project_.title : "";
    } else if (letter == '/') {
      project_.isHandwritten |= IsRemark(value);
    } else {
      SetField(capital, value);
    }
  }

  void SetField(char letter, const std::string& value) {
    _FLTBUILDINFO& info = project_.buildInfo;
    switch (letter) {
      case 'N':
        project_.infobase = value;
        break;
      case 'B':
        project_.defaultBuild = ReadName(value).substr(0, kMaxNameLength);
        break;
      case 'C':
        project_.intermediate = value;
        break;
      case 'D':
        project_.directory = GetQualifiedDirectory(value, includes_.GetFolder());
        break;
      case 'E':
        project_.logDirectory = GetQualifiedDirectory(value, {});
        break;
      case 'M':
        info.master = value;
        break;
      case 'R':
        project_.report = value;
        break;
      case 'V':
        info.validatorDirectory = value;
        break;
      case 'P':
        info.passPhrase = ReadName(value).substr(0, kMaxPassPhraseLength);
        break;
      case 'A':
        info.masterPassPhrase = ReadName(value).substr(0, kMaxPassPhraseLength);
        break;
      default:
        break;
    }
  }

  tagATPROJECT& project_;
  Includes includes_;
  std::string filter_;
  std::vector<tagSOURCEFILENODE> sources_;
  std::set<std::string> changedFilters_;
};

// If the project file is in the project's directory, paths in this directory are written as relative paths.
// So the project still works after the folder was moved, copied or sent.
class Writer {
 public:
  explicit Writer(const std::string& path) : folder_(platform::GetDir(JoinPath(GetWorkingFolder(), path))) {}

  // Returns nullopt if a value contains a line break.
  std::optional<std::string> Write(const tagATPROJECT& project) {
    const bool isAtHome = platform::ArePathsEquivalent(project.directory, folder_);
    if (isAtHome) below_ = project.directory + '/';
    if (!project.title.empty()) {
      NameOption('/', GetMessageText(msg::kProjectTitle));
      NameOption(project.buildInfo.title.empty() ? 't' : 'T', project.title);
    }
    if (!project.infobase.empty()) {
      Section(msg::kProjectInfobase);
      PathOption('N', project.infobase);
    }
    Section(msg::kProjectSettings);
    NameOption('B', project.defaultBuild);
    PathOption('C', project.intermediate);
    if (!isAtHome) PathOption('D', project.directory);
    if (project.GetLogDirectory() != project.directory) PathOption('E', project.logDirectory);
    PathOption('M', project.buildInfo.master);
    PathOption('R', project.report);
    if (project.GetValidatorDirectory() != project.GetValidatorDirectory({}))
      PathOption('V', project.buildInfo.validatorDirectory);
    if (!project.sources.empty()) Section(msg::kProjectSource);
    std::string_view filter;
    for (const tagSOURCEFILENODE& source : project.sources) {
      if (!platform::EqualNoCase(std::exchange(filter, source.filter), source.filter)) {
        NameOption('F', source.filter);
        Option('S', GetSettingsDigest(source.filter, FLTTYPE_FROM));
      }
      std::string options = ConvertOptions(RemovePassPhrases(source.options), WriteName);
      std::ranges::replace_if(
          options, [](char c) { return c == '\r' || c == '\n'; }, ' ');
      Option('O', options);
      Line(WithGuard(FromHome(source.path)));
    }
    return isSound_ ? std::optional(text_) : std::nullopt;
  }

 private:
  void Line(std::string_view line) {
    isSound_ &= !HasLineBreak(line);
    text_.append(line).append(kLineEnds);
  }
  void Section(uint32_t head) {
    Line({});
    NameOption('/', GetMessageText(head));
  }
  // Options without a value are left out, because the next line would be read as their value.
  void Option(char letter, std::string_view value) {
    SkipWhiteSpace(value);
    if (!value.empty()) Line(std::string{'/', letter, ' '}.append(value));
  }
  void NameOption(char letter, const std::string& name) { Option(letter, WriteName(name)); }
  std::string FromHome(const std::string& path) const {
    const bool isBelow = !below_.empty() && path.starts_with(below_) && path.size() > below_.size() &&
                         path.find_first_of("/\\", below_.size()) != below_.size();
    return isBelow ? path.substr(below_.size()) : FromHomeBehindLink(path);
  }
  // Returns a relative path if `path` leads into the project's directory through a symbolic link. Returns any
  // other path unchanged.
  std::string FromHomeBehindLink(const std::string& path) const {
    const fs::path plain = fs::path(path).lexically_normal();
    const bool comesBack = plain.native() == path && plain.has_filename() && path.find('\\') == path.npos;
    if (below_.empty() || !plain.is_absolute() || !comesBack) return path;
    std::error_code noHome, noFolder;
    const fs::path home = fs::canonical(below_, noHome),
                   folder = fs::canonical(plain.parent_path(), noFolder);
    if (noHome || noFolder) return path;
    const fs::path place = (folder / plain.filename()).lexically_relative(home);
    const bool isBelow = place != "." && *place.begin() != ".." && place.native().find('\\') == path.npos;
    return isBelow ? place.string() : path;
  }
  void PathOption(char letter, const std::string& given) {
    const std::string path = FromHome(given);
    Option(letter, path.find_first_of(kWhiteSpace) == 0 ? std::string(kRelativeGuard) + path : path);
  }

  const std::string folder_;
  // The project's directory with a separator, if the project file is in it; empty otherwise
  std::string below_;
  std::string text_;
  bool isSound_ = true;
};

}  // namespace

int32_t ATProject_Read(tagATPROJECT& project, const std::string& path) {
  project.file = JoinPath(GetWorkingFolder(), path);
  project.directory = platform::GetDir(project.file);
  Parser parser(project);
  const bool isWhole = parser.Read(project.file);
  for (const std::string& filter : parser.GetChangedFilters()) {
    ATMessage(kWarning, msg::kFilterHasOtherSettings,
              {GetFilterDescByName(filter, FLTTYPE_FROM).value_or(filter)});
    project.detectionUsed = true;
  }
  ADDFILES adding;
  for (const tagSOURCEFILENODE& source : parser.GetSources()) {
    if (ATProject_InsertFile(project, adding, source.path, source.filter, source.options) == kStopAdding)
      return adding.stopReason;
  }
  return isWhole ? 0 : kNotLoaded;
}

int32_t ATProject_Write(const tagATPROJECT& project, const std::string& path, std::string* reason) {
  const std::optional<std::string> text = Writer(path).Write(project);
  const int error = text ? app_framework::SaveWholeFile(path, *text) : 0;
  if (text && error == 0) return 0;
  if (reason) *reason = text ? uikit::GetErrorReason(error) : GetMessageText(msg::kPathHasLineBreak);
  return kNotWritten;
}

}  // namespace infobase_builder
