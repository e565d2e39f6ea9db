#include "filters/kit/options.h"

#include "filters/kit/codes.h"
#include "filters/kit/option_string.h"
#include "platform/code_page.h"

std::optional<int32_t> tagFLTOPTREAD::ReadNumber(std::string_view name) const {
  const std::optional<std::string> text = Read("", name);
  if (!text || text->empty()) return std::nullopt;
  return static_cast<int32_t>(flt::ParseLeadingNumber(*text));
}

namespace flt {
namespace {

using platform::EqualNoCase;

uikit::Key SectionKey(const uikit::Key& key, std::string_view section) {
  return section.empty() ? key : key.GetSubkey(section);
}

class KeySource final : public tagFLTOPTREAD {
 public:
  explicit KeySource(const uikit::Key& key) : key_(key) {}

  std::optional<std::string> Read(std::string_view section, std::string_view name) const override {
    return SectionKey(key_, section).Read(name);
  }
  std::optional<OptionEntries> ReadSection(std::string_view section) const override {
    const uikit::Key key = SectionKey(key_, section);
    return key.Exists() ? std::optional(key.GetValues()) : std::nullopt;
  }

 private:
  uikit::Key key_;
};

class BlockSource final : public tagFLTOPTREAD {
 public:
  explicit BlockSource(OptionBlock block) : block_(std::move(block)) {}

  std::optional<std::string> Read(std::string_view section, std::string_view name) const override {
    if (const OptionSection* found = block_.Find(section)) {
      for (const OptionEntry& entry : found->entries) {
        if (EqualNoCase(entry.name, name)) return entry.text;
      }
    }
    return std::nullopt;
  }
  std::optional<OptionEntries> ReadSection(std::string_view section) const override {
    const OptionSection* found = block_.Find(section);
    return found ? std::optional(found->entries) : std::nullopt;
  }

 private:
  OptionBlock block_;
};

class StackedSources final : public tagFLTOPTREAD {
 public:
  StackedSources(OptionReader lower, OptionReader upper)
      : lower_(std::move(lower)), upper_(std::move(upper)) {}

  std::optional<std::string> Read(std::string_view section, std::string_view name) const override {
    auto text = upper_->Read(section, name);
    return text ? text : lower_->Read(section, name);
  }
  std::optional<int32_t> ReadNumber(std::string_view name) const override {
    const auto number = upper_->ReadNumber(name);
    return number ? number : lower_->ReadNumber(name);
  }
  std::optional<OptionEntries> ReadSection(std::string_view section) const override {
    auto entries = upper_->ReadSection(section);
    return entries ? entries : lower_->ReadSection(section);
  }

 private:
  OptionReader lower_, upper_;
};

class KeyWriter final : public tagFLTOPTWRITE {
 public:
  explicit KeyWriter(const uikit::Key& key) : root_(key), section_(key) {}

  int32_t BeginSection(std::string_view section, bool deleteFirst) override {
    if (failed_) return TFERR_GENERAL;
    section_ = SectionKey(root_, section);
    const bool cleared = !deleteFirst || section.empty() || !section_.Exists() || root_.Delete(section);
    return Note(cleared && section_.Create());
  }
  int32_t WriteEntry(std::string_view name, std::string_view text) override {
    return Note(!failed_ && (EqualNoCase(name, kPassPhraseOption) || section_.Write(name, text)));
  }

 private:
  int32_t Note(bool written) {
    failed_ = !written;
    return written ? TFERR_OK : TFERR_GENERAL;
  }

  uikit::Key root_, section_;
  bool failed_ = false;
};

class BlockWriter final : public tagFLTOPTWRITE {
 public:
  explicit BlockWriter(OptionBlock* block) : block_(block) {}

  int32_t BeginSection(std::string_view section, bool deleteFirst) override {
    if (deleteFirst && !section.empty()) {
      const std::string below = platform::ToLower(section) + "\\";
      std::erase_if(block_->sections,
                    [&](const auto& one) { return platform::ToLower(one.name + "\\").starts_with(below); });
    }
    if (!block_->Find(section)) block_->sections.push_back({std::string(section)});
    section_ = static_cast<size_t>(block_->Find(section) - block_->sections.data());
    return 0;
  }
  int32_t WriteEntry(std::string_view name, std::string_view text) override {
    OptionEntries& entries = block_->sections.at(section_).entries;
    const auto old =
        std::ranges::find_if(entries, [&](const auto& entry) { return EqualNoCase(entry.name, name); });
    if (old == entries.end()) {
      entries.push_back({std::string(name), std::string(text)});
    } else {
      old->text = text;
    }
    return 0;
  }

 private:
  OptionBlock* block_;
  size_t section_ = 0;
};

}  // namespace

bool FltOptFindSection(tagFLTOPTREAD* reader, std::string_view section) {
  if (!reader) return false;
  const std::optional<OptionEntries> entries = reader->ReadSection(section);
  reader->remainingEntries.clear();
  if (entries) reader->remainingEntries.assign(entries->rbegin(), entries->rend());
  return entries.has_value();
}

std::optional<OptionEntry> FltOptGetNextEntry(tagFLTOPTREAD* reader) {
  if (!reader || reader->remainingEntries.empty()) return std::nullopt;
  OptionEntry entry = std::move(reader->remainingEntries.back());
  reader->remainingEntries.pop_back();
  return entry;
}

OptionReader MakeKeyOptionReader(const uikit::Key& key) {
  return std::make_unique<KeySource>(key);
}

OptionReader MakeBlockOptionReader(OptionBlock block) {
  return std::make_unique<BlockSource>(std::move(block));
}

OptionReader OverlayOptions(OptionReader base, OptionReader overrides) {
  if (!base || !overrides) return base ? std::move(base) : std::move(overrides);
  return std::make_unique<StackedSources>(std::move(base), std::move(overrides));
}

OptionReader OpenOptions(const uikit::Key* tool, std::string_view optionString) {
  OptionReader registered, given;
  if (const auto key = tool ? tool->Open(kOptionsBlock) : std::nullopt)
    registered = MakeKeyOptionReader(*key);
  if (!optionString.empty()) {
    std::vector<OptionBlock> blocks = ParseOptionString(optionString);
    const OptionBlock* block = FindOptionBlock(blocks, kOptionsBlock);
    given = MakeBlockOptionReader(block ? *block : OptionBlock{});
  }
  return OverlayOptions(std::move(registered), std::move(given));
}

std::unique_ptr<tagFLTOPTWRITE> MakeKeyOptionWriter(const uikit::Key& key) {
  return std::make_unique<KeyWriter>(key);
}

std::unique_ptr<tagFLTOPTWRITE> MakeBlockOptionWriter(OptionBlock* block) {
  return std::make_unique<BlockWriter>(block);
}

}  // namespace flt
