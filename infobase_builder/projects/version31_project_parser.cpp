/*
 * Turns a project file into a CreateProject by walking through its items from left to right.
 * CreateProject_Read makes one parser per call, whose Read hands the text of each file to
 * ParseParameters. That method passes options to ParseOption, stores plain names as inputs and
 * calls Read again for included files. The library and settings are kept as state between items,
 * so the order of the items decides what an input gets.
 */
#include "infobase_builder/projects/version31_project_parser.h"

#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/user_messages.h"
#include "infobase_builder/projects/project_file_tokens_and_includes.h"
#include "platform/code_page.h"
#include "platform/paths_from_other_systems.h"

namespace infobase_builder {
namespace {

class OldParser {
 public:
  explicit OldParser(CreateProject& project) : project_(project) {}

  bool Read(std::string_view name) {
    return includes_.Read(name, [this](std::string_view text) { return ParseParameters(text); });
  }

 private:
  bool ParseParameters(std::string_view text) {
    for (SkipWhiteSpace(text); !text.empty(); SkipWhiteSpace(text)) {
      if (IsOption(text.substr(0, text.find_first_of(kWhiteSpace)))) {
        text.remove_prefix(1);
        ParseOption(text);
      } else if (text.starts_with('@')) {
        text.remove_prefix(1);
        SkipWhiteSpace(text);
        // A failed include stops the parsing at once. Later items are lost, but the inputs
        // collected so far stay in the project.
        if (!text.empty() && !Read(CopyTillWhiteSpace(text))) return false;
      } else if (const std::string_view input = CopyTillWhiteSpace(text); !library_.empty()) {
        project_.inputs.push_back({Locate(input), library_, settings_});
      }
    }
    return true;
  }

  void ParseOption(std::string_view& text) {
    constexpr std::string_view kLettersWithValues = "DEFILMPUVWY";
    SkipWhiteSpace(text);
    if (text.empty()) return;
    const char letter = platform::ToUpper(text.front());
    text.remove_prefix(1);
    SkipWhiteSpace(text);
    // After a letter that takes no value, the next item stays in the text and is read as an item
    // of its own.
    if (text.empty() || kLettersWithValues.find(letter) == std::string_view::npos) return;
    const std::string_view value = CopyTillWhiteSpace(text);
    switch (letter) {
      case 'D':
        project_.output = Locate(value);
        break;
      case 'E':
        project_.logPath = Locate(value);
        break;
      case 'F':
        // A new library drops the settings file, so in "-f A -i s.ini x -f B y" only x gets s.ini.
        library_ = value, settings_.clear();
        break;
      case 'I':
        settings_ = value;
        break;
      case 'M':
        project_.master = Locate(value);
        break;
      case 'P':
        project_.password = value;
        break;
      default:
        break;
    }
  }

  // Finds a file even if its name is written with different capitalization, because these project files come
  // from systems where that makes no difference.
  std::string Locate(std::string_view path) const {
    const std::string found = platform::FindForeignPath(includes_.GetFolder(), path);
    // A name that isn't found is kept as written, which outputs need that don't exist yet.
    return JoinPath(includes_.GetFolder(), found.empty() ? path : found);
  }

  CreateProject& project_;
  Includes includes_;
  std::string library_, settings_;
};

}  // namespace

int32_t CreateProject_Read(CreateProject& project, const std::string& path) {
  return OldParser(project).Read(path) ? 0 : kNotLoaded;
}

}  // namespace infobase_builder
