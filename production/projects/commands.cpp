/*
 * Finds the commands that the transforms in the sources' options stand for, and keeps track of
 * those the user has yet to agree to. The text made for a command serves for display, for
 * comparison and for its digest, so a change in its wording makes agreed commands unknown again.
 * NoteForeignCommands collects those without a stored digest, GetForeignCommands answers the ones
 * still in use, and AgreeToCommands clears the set and stores the digests. Digests depend on the
 * project's file and directory, so both must be set before.
 */
#include "production/projects/commands.h"

#include <openssl/sha.h>

#include <algorithm>

#include "filters/kit/option_string.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "production/base/settings.h"
#include "production/base/tools.h"

namespace production {
namespace {

constexpr char kCommandLine[] = "CmdLine";  // a transform, and its option

// It names neither a program nor a file.
bool IsSwitch(const std::string& value) {
  // The comparison is exact: "yes" in small letters is no switch and is shown.
  constexpr std::string_view kSwitches[] = {"", "0", "1", "Yes", "No", "Normal", "Minimized"};
  return std::ranges::count(kSwitches, value) > 0;
}

std::string Describe(const std::string& transform, const flt::OptionBlock& block) {
  std::string text;
  const auto add = [&](const std::string& part) { text += (text.empty() ? "" : "; ") + part; };
  const bool is_command_line = platform::EqualNoCase(BaseOf(transform), kCommandLine);
  if (!is_command_line) add(transform);
  for (const flt::OptionSection& section : block.sections) {
    for (const flt::OptionEntry& entry : section.entries) {
      // The command line itself appears without its option name: "sort -r" with an option Dir of
      // "tmp" gives "sort -r; Dir=tmp". Other transforms start with their own name.
      const bool is_plain = is_command_line && platform::EqualNoCase(entry.name, kCommandLine);
      if (!IsSwitch(entry.text)) add(is_plain ? entry.text : entry.name + "=" + entry.text);
    }
  }
  // Empty only for a command line transform whose values are all switches; its name then stands
  // for it.
  return text.empty() ? transform : text;
}

std::vector<std::string> ListAllCommands(const tagATPROJECT& project) {
  std::vector<std::string> commands;
  for (const tagSOURCEFILENODE& source : project.sources) {
    for (std::string& command : ListCommands(source.options)) commands.push_back(std::move(command));
  }
  // Sorting brings equal commands together, as unique removes only neighbours. A command used by
  // several sources is thus listed once.
  std::ranges::sort(commands);
  commands.erase(std::unique(commands.begin(), commands.end()), commands.end());
  return commands;
}

uikit::Key AgreedKey() {
  return ProgramKey().Sub("Commands");
}

// The same words start another program in another folder. Empty, which is never found, when there is none.
std::string DigestOf(const tagATPROJECT& project, const std::string& command) {
  std::string file, directory;
  uint8_t digest[SHA256_DIGEST_LENGTH];
  if (!platform::GetFullPath(project.file, &file) || !platform::GetFullPath(project.directory, &directory))
    return {};
  // The line ends keep the parts distinct: "ab" and "c" give another text than "a" and "bc".
  const std::string text = file + '\n' + directory + '\n' + command;
  if (!SHA256(reinterpret_cast<const uint8_t*>(text.data()), text.size(), digest)) return {};
  std::string name;
  for (const uint8_t byte : digest) {
    // High half first: the byte 63 gives 3 and 15, hence "3f". The name has 64 digits.
    for (const int digit : {byte >> 4, byte & 15}) name += "0123456789abcdef"[digit];
  }
  return name;
}

}  // namespace

std::vector<std::string> ListCommands(const std::string& options) {
  std::vector<std::string> commands;
  for (const flt::OptionBlock& block : flt::ParseOptionString(options)) {
    const size_t backslash = block.name.find('\\');
    // Only the start of the block name is compared with the type, without regard to case. The
    // transform's name follows the backslash, and one of nothing but blanks yields no command.
    if (backslash == std::string::npos ||
        !platform::EqualNoCase(block.name.substr(0, std::size(FLTTYPE_TRANSFORM) - 1), FLTTYPE_TRANSFORM))
      continue;
    const size_t name = block.name.find_first_not_of(' ', backslash + 1);
    if (name != std::string::npos) commands.push_back(Describe(block.name.substr(name), block));
  }
  return commands;
}

void NoteForeignCommands(tagATPROJECT& project) {
  for (const std::string& command : ListAllCommands(project)) {
    const std::string digest = DigestOf(project, command);
    // A command whose digest can't be made counts as foreign, so that the user is asked.
    if (digest.empty() || !AgreedKey().Read(digest)) project.foreign_commands.insert(command);
  }
}

std::vector<std::string> GetForeignCommands(const tagATPROJECT& project) {
  std::vector<std::string> commands = ListAllCommands(project);
  // Commands that came in after the set was filled aren't in it, and so raise no question.
  std::erase_if(commands,
                [&](const std::string& command) { return !project.foreign_commands.contains(command); });
  return commands;
}

void AgreeToCommands(tagATPROJECT& project) {
  // Must come first, because RememberCommands passes over whatever is still in the set.
  project.foreign_commands.clear();
  RememberCommands(project);
}

void RememberCommands(const tagATPROJECT& project) {
  if (project.file.empty()) return;
  uikit::KeyBatch batch;
  for (const std::string& command : ListAllCommands(project)) {
    const std::string digest = DigestOf(project, command);
    // Storing alone is no agreement: commands still in the set are left out.
    if (!digest.empty() && !project.foreign_commands.contains(command))
      AgreedKey().In(batch).Write(digest, project.file);
  }
  batch.Commit();  // otherwise the question comes again
}

}  // namespace production
