/*
 * Moves the text from `areas` to `renamed` piece by piece and swaps only the names of link targets
 * on the way. The file version runs the same pass and writes only changed text.
 */
#include "filters/framework/pipeline/picture_link_renaming.h"

#include <algorithm>
#include <fstream>

#include "filters/kit/file_and_path_utilities.h"

namespace framework {

std::string RenameAreaTargets(std::string_view areas, const RenameTarget& rename) {
  // In names, a backslash precedes each of these characters.
  constexpr std::string_view kReference = "HREF=\"", kSpecialCharacters = ":\"\\#?";
  constexpr std::string_view kTypes[] = {"Jump", "Named Popup", "Object", "Data"};
  std::string renamed;
  const auto copy = [&](size_t count) {
    renamed += areas.substr(0, count);
    areas.remove_prefix(std::min(count, areas.size()));
  };
  for (size_t start; (start = areas.find(kReference)) != areas.npos;) {
    copy(start + kReference.size());
    const std::string_view type = areas.substr(0, areas.find('?'));
    if (std::ranges::count(kTypes, type) == 0) continue;
    copy(type.size() + 1);
    // Without a ")", `find` returns npos, npos + 1 wraps to 0, and nothing is copied.
    if (type == "Object") copy(areas.find(')') + 1);
    std::string name;
    // An escaped quotation mark belongs to the name, so a\"b is read as a"b. The bare one that
    // ends the loop stays in `areas` and is copied later.
    for (; !areas.empty() && areas[0] != '"'; areas.remove_prefix(1)) {
      if (areas[0] == '\\' && areas.size() > 1) areas.remove_prefix(1);
      name += areas[0];
    }
    for (const char c : rename(type, name)) {
      if (kSpecialCharacters.find(c) != kSpecialCharacters.npos) renamed += '\\';
      renamed += c;
    }
  }
  return renamed.append(areas);
}

bool RenameAreaTargetsInFile(const std::string& path, const RenameTarget& rename) {
  const std::string areas = flt::ReadFileStart(path).value_or("");
  const std::string renamed = RenameAreaTargets(areas, rename);
  return renamed == areas || (std::ofstream(path, std::ios::binary) << renamed).flush();
}

}  // namespace framework
