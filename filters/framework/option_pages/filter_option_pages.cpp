#include "filters/framework/option_pages/filter_option_pages.h"

#include <algorithm>

#include "filters/framework/tools/filter_plugin_loader.h"

namespace framework {
namespace {

void AddSections(const uikit::Key& key, const std::string& prefix, flt::OptionBlock* block) {
  for (const std::string& name : key.GetSubkeyNames()) {
    block->sections.push_back({prefix + name, key.GetSubkey(name).GetValues()});
    AddSections(key.GetSubkey(name), prefix + name + "\\", block);
  }
}

flt::OptionBlock ReadOptionBlock(const uikit::Key& key, std::string name) {
  flt::OptionBlock block{std::move(name), {{"", key.GetValues()}}};
  AddSections(key, "", &block);
  return block;
}

// Passes only changed options to `target`, and remembers whether there are any. If unchanged options were
// stored in the user's settings, they would hide the defaults of later versions. If `writesAll` is true,
// unchanged options are passed on as well.
class ChangeTrackingWriter final : public tagFLTOPTWRITE {
 public:
  ChangeTrackingWriter(std::unique_ptr<tagFLTOPTWRITE> target, const tagFLTOPTREAD* initialOptions,
                       bool writesAll)
      : target_(std::move(target)), initialOptions_(initialOptions), writesAll_(writesAll) {}

  bool HasChanged() const { return changed_; }

  int32_t BeginSection(std::string_view section, bool deleteFirst) override {
    section_ = section;
    changed_ |= deleteFirst;
    writesAll_ |= deleteFirst;
    return target_->BeginSection(section, deleteFirst);
  }
  int32_t WriteEntry(std::string_view name, std::string_view text) override {
    const bool differs = !initialOptions_ || initialOptions_->Read(section_, name) != text;
    changed_ |= differs;
    return differs || writesAll_ ? target_->WriteEntry(name, text) : 0;
  }

 private:
  std::unique_ptr<tagFLTOPTWRITE> target_;
  const tagFLTOPTREAD* initialOptions_;
  bool writesAll_, changed_ = false;
  std::string section_;
};

}  // namespace

// A tool whose pages are shown: the main tool, or a chain filter or transform that is attached to it.
struct FilterOptionPages::Owner {
  std::string type;
  flt::OptionReader reader;
  flt::OptionBlock block;            // this tool's part of the option string
  std::optional<size_t> blockIndex;  // position of this part in the original string, if it contains the tool
  std::optional<ChangeTrackingWriter> writer;
  tagFLTOPTDATA data;
};

FilterOptionPages::FilterOptionPages(tagTOOLSESSION* tool, const tagFLTSHEETENTRY& entry,
                                     const uikit::Key& key, const uikit::KeyBatch& batch)
    : tool_(tool),
      entry_(entry),
      batch_(batch),
      originalBlocks_(flt::ParseOptionString(flt::ToStringView(entry.options))) {
  const flt::OptionBlock* own = flt::FindOptionBlock(originalBlocks_, flt::kOptionsBlock);
  const uikit::Key stored = key.GetSubkey(flt::kOptionsBlock);
  Owner& main = AddOwner(entry.type, entry.name, flt::OpenOptions(&key, flt::ToStringView(entry.options)),
                         own ? *own : flt::OptionBlock{std::string(flt::kOptionsBlock)}, &stored);
  if (own) main.blockIndex = own - originalBlocks_.data();

  for (const std::string type : {FLTTYPE_CHAIN, FLTTYPE_TRANSFORM}) {
    for (AttachedTool& attached : ListAttachedTools(tool, type, &key, flt::ToStringView(entry.options))) {
      const flt::OptionBlock block = attached.key
                                         ? ReadOptionBlock(*attached.key, type + "\\" + attached.name)
                                         : originalBlocks_[attached.blockIndex];
      Owner& owner = AddOwner(type, attached.name, std::move(attached.options), block,
                              attached.key ? &*attached.key : nullptr);
      if (!attached.key) owner.blockIndex = attached.blockIndex;
    }
  }
}

FilterOptionPages::~FilterOptionPages() = default;

FilterOptionPages::Owner& FilterOptionPages::AddOwner(std::string_view type, std::string name,
                                                      flt::OptionReader reader, flt::OptionBlock block,
                                                      const uikit::Key* key) {
  const bool isMain = owners_.empty(), returnsString = entry_.changed != nullptr;
  Owner& owner = *owners_.emplace_back(new Owner{std::string(type), std::move(reader), std::move(block)});
  owner.writer.emplace(returnsString || !key ? flt::MakeBlockOptionWriter(&owner.block)
                                             : flt::MakeKeyOptionWriter(key->InBatch(batch_)),
                       owner.reader.get(), returnsString && isMain);
  owner.data = {.tool = tool_,
                .reader = owner.reader.get(),
                .writer = &*owner.writer,
                .flags = (isMain ? FLTOPT_MAIN_TOOL : 0u) | (returnsString ? FLTOPT_RETURNS_STRING : 0u),
                .callerValue = entry_.callerValue,
                .name = name,
                .displayName = GetDisplayName(tool_, type, name)};
  return owner;
}

int32_t FilterOptionPages::AddPages(std::vector<SheetRequest::Page>* pages) {
  const int32_t result = AddOwnerPages(*owners_[0], pages);
  for (size_t i = 1; i < owners_.size(); ++i) AddOwnerPages(*owners_[i], pages);
  return result;
}

int32_t FilterOptionPages::AddOwnerPages(Owner& owner, std::vector<SheetRequest::Page>* pages) {
  const auto loaded = LoadOptionalProcedure(tool_, owner.type, owner.data.name, "GetPages");
  if (!loaded) return TFERR_NO_TOOL;
  if (!loaded->address) return 0;
  const auto getPages = loaded->GetAddressAs<FLTGETPAGESPROC>();
  uint32_t flags = 0;
  int32_t count = 0;
  if (const int32_t result = getPages(tool_, &owner.data, nullptr, 0, &flags, &count)) return result;
  std::vector<flt::OptionPage> described(std::clamp<int32_t>(count, 0, kMaxPages));
  if (const int32_t result = getPages(tool_, &owner.data, described.data(),
                                      static_cast<uint32_t>(described.size()), &flags, &count))
    return result;
  for (flt::OptionPage& page : described) {
    page.reader = owner.data.reader;
    page.writer = owner.data.writer;
    pages->push_back({std::move(page), owner.data.flags});
  }
  return 0;
}

std::string FilterOptionPages::GetOptionString() const {
  std::vector<flt::OptionBlock> blocks = originalBlocks_;
  for (const auto& owner : owners_) {
    // If the option string contains a list of attached tools, this list replaces the one in the main tool's
    // key. So if the options of one attached tool have changed, the string must contain all attached tools of
    // this type.
    const auto hasChangedList = [&](const auto& other) {
      return other != owners_[0] && other->type == owner->type && other->writer->HasChanged();
    };
    if (owner->blockIndex) {
      blocks[*owner->blockIndex] = owner->block;
    } else if (owner == owners_[0] ? owner->block != flt::OptionBlock{owner->block.name}
                                   : std::ranges::any_of(owners_, hasChangedList)) {
      blocks.push_back(owner->block);
    }
  }
  return blocks == originalBlocks_ ? std::string(flt::ToStringView(entry_.options))
                                   : flt::FormatOptionString(blocks);
}

}  // namespace framework
