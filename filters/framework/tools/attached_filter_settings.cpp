/*
 * Finds the tools attached to a main tool. They come from the blocks of the option string or, if
 * it has none of this type, from the subkeys in the settings. Either way, the options registered
 * for each tool then fill in what its entry leaves out.
 */
#include "filters/framework/tools/attached_filter_settings.h"

#include <algorithm>

#include "filters/framework/tools/filter_plugin_loader.h"
#include "platform/code_page.h"

namespace framework {
namespace {

constexpr uint64_t kMaxEntries = 32;

// The title "ChainFlt\Mark::A" gives the name "Mark::A". Titles without a backslash or without a
// name after it are skipped.
std::vector<AttachedTool> ListBlocks(std::vector<flt::OptionBlock>& blocks, std::string_view section) {
  std::vector<AttachedTool> entries;
  for (size_t i = 0; i < blocks.size(); ++i) {
    const std::string& title = blocks[i].name;
    const size_t backslash = title.find('\\');
    if (backslash == std::string::npos || !platform::EqualNoCase(title.substr(0, section.size()), section))
      continue;
    const size_t name = title.find_first_not_of(' ', backslash + 1);
    if (name != std::string::npos)
      entries.push_back({title.substr(name), flt::MakeBlockOptionReader(blocks[i]), std::nullopt, i});
  }
  return entries;
}

std::vector<AttachedTool> ListSubkeys(const uikit::Key& list) {
  std::vector<std::pair<uint64_t, std::string>> sorted;
  for (const std::string& name : list.GetSubkeyNames()) {
    // A subkey without a number gets its index in the listing. If A has 1 and B, listed second,
    // has none, both get 1, and the stable sort keeps A first.
    sorted.emplace_back(list.GetSubkey(name).ReadNumber("").value_or(std::ssize(sorted)), name);
  }
  std::ranges::stable_sort(sorted, {}, [](const auto& entry) { return entry.first; });
  std::vector<AttachedTool> entries;
  for (const auto& [position, name] : sorted) {
    // Positions from 32 on are left out.
    if (position < kMaxEntries)
      entries.push_back({name, flt::MakeKeyOptionReader(list.GetSubkey(name)), list.GetSubkey(name)});
  }
  return entries;
}

}  // namespace

std::vector<AttachedTool> ListAttachedTools(tagTOOLSESSION* tool, std::string_view section,
                                            const uikit::Key* key, std::string_view optionString) {
  std::vector<flt::OptionBlock> blocks = flt::ParseOptionString(optionString);
  std::vector<AttachedTool> entries;
  if (flt::FindOptionBlock(blocks, section)) {
    entries = ListBlocks(blocks, section);
  } else if (key) {
    entries = ListSubkeys(key->GetSubkey(section));
  }
  for (AttachedTool& entry : entries) {
    if (const auto registered = FindToolKey(tool, section, entry.name)) {
      entry.options = flt::OverlayOptions(flt::OpenOptions(&*registered, ""), std::move(entry.options));
    }
  }
  return entries;
}

}  // namespace framework
