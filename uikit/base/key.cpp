// How keys are stored. Each entry in the settings files has only one text, so prefixes distinguish subkeys,
// named values and deleted entries:
//
//   Software/Brixa/4/Tools/Html = htmlflt4.dll     a key and its default value, which may be empty
//   Software/Brixa/4/Tools/Html/*Name = HTML       a named value
//   Software/Brixa/4/Tools/?Rtf =                  the installation's subkey "Rtf" counts as deleted
//   Software/Brixa/4/Tools/Html/?*Depth =          the installation's value "Depth" counts as deleted
//   Software/Brixa/4/Tools/Html/?* =               the installation's default value counts as deleted
//
// Entries that start with "?" are stored in the user's root and are used only when both roots are read
// together (KeyRoot::kBoth). A key also exists if it has only subkeys or named values and no entry of its
// own.
#include "uikit/base/key.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "common/ascii_case.h"
#include "common/registry_options.h"
#include "platform/user_and_machine_settings.h"

namespace uikit {

using platform::SettingsChange;
using platform::SettingsKey;
using platform::SettingsList;
using platform::SettingsRoot;

// Reads and writes the settings files. During a batch, changes are collected in memory (one draft for each
// changed root) and are visible only through this object.
class KeyStore {
 public:
  explicit KeyStore(bool collecting) : collecting_(collecting) {}

  std::optional<std::string> Read(SettingsRoot root, const SettingsKey& key) const {
    const auto draft = drafts_.find(root);
    return draft != drafts_.end() ? draft->second.Read(key) : platform::ReadSetting(root, key);
  }
  SettingsList List(SettingsRoot root, const SettingsKey& key) const {
    const auto draft = drafts_.find(root);
    return draft != drafts_.end() ? draft->second.List(key) : platform::ListSettings(root, key);
  }
  bool Has(SettingsRoot root, const SettingsKey& key) const {
    return Read(root, key) || !List(root, key).empty();
  }

  bool Change(SettingsRoot root, const std::vector<SettingsChange>& changes) {
    if (!collecting_) return platform::ChangeSettings(root, changes);
    platform::SettingsDraft& draft = drafts_.try_emplace(root, root).first->second;
    for (const SettingsChange& change : changes) draft.Change(change);
    return true;
  }

  // Ends the batch, and returns the collected changes for each root. From now on, changes are written
  // immediately.
  std::map<SettingsRoot, std::vector<SettingsChange>> EndBatch() {
    std::map<SettingsRoot, std::vector<SettingsChange>> changes;
    for (const auto& [root, draft] : drafts_) changes[root] = draft.Changes();
    drafts_.clear();
    collecting_ = false;
    return changes;
  }

 private:
  bool collecting_;
  std::map<SettingsRoot, platform::SettingsDraft> drafts_;
};

namespace {

SettingsKey AppendStep(SettingsKey key, std::string step) {
  key.push_back(std::move(step));
  return key;
}

std::string ValueStep(std::string_view name) {
  return common::kNamedValuePrefix + common::EscapeOptionName(name);
}

// One key as it appears in one of the three roots in KeyRoot. A "step" is the stored name of a subkey or
// value, including its prefix.
class KeyView {
 public:
  KeyView(KeyStore* store, KeyRoot view, SettingsKey key)
      : store_(store ? *store : direct_),
        own_(view == KeyRoot::kMachine ? SettingsRoot::kMachine : SettingsRoot::kUser),
        key_(std::move(key)),
        layered_(view == KeyRoot::kBoth && !IsBelowDeletedKey()) {}

  bool Exists() const {
    return key_.empty() || store_.Has(own_, key_) || (layered_ && store_.Has(SettingsRoot::kMachine, key_));
  }

  std::optional<std::string> ReadDefault() const {
    std::optional<std::string> text = store_.Read(own_, key_);
    if (text.value_or("").empty() && IsInstalledEntryVisible(ValueStep(""))) {
      if (auto machines = store_.Read(SettingsRoot::kMachine, key_)) text = machines;
    }
    return !text && Exists() ? "" : text;
  }

  std::optional<std::string> Read(const std::string& step) const {
    if (auto text = store_.Read(own_, AppendStep(key_, step))) return text;
    return IsInstalledEntryVisible(step) ? store_.Read(SettingsRoot::kMachine, AppendStep(key_, step))
                                         : std::nullopt;
  }

  // Returns the named values or the subkeys, without the prefixes that their stored names have.
  std::vector<KeyValue> List(bool values) const {
    std::map<std::string, KeyValue> found;
    auto add = [&](const std::string& step, const std::optional<std::string>& text) {
      if (step.starts_with(common::kDeletedPrefix) || step.starts_with(common::kNamedValuePrefix) != values)
        return;
      found.try_emplace(common::ToAsciiLower(step), common::UnescapeOptionName(step.substr(values ? 1 : 0)),
                        text.value_or(""));
    };
    for (const auto& [step, text] : store_.List(own_, key_)) add(step, text);
    if (layered_) {
      for (const auto& [step, text] : store_.List(SettingsRoot::kMachine, key_)) {
        if (IsInstalledEntryVisible(step)) add(step, text);
      }
    }
    std::vector<KeyValue> list;
    for (auto& entry : found) list.push_back(std::move(entry.second));
    std::ranges::stable_sort(list, {},
                             [](const KeyValue& entry) { return common::ToAsciiLower(entry.name); });
    return list;
  }

  bool WriteDefault(std::string_view text) {
    if (key_.empty()) return false;
    std::vector<SettingsChange> changes = {{key_, std::string(text)}};
    if (text.empty() && layered_ && !store_.Read(SettingsRoot::kMachine, key_).value_or("").empty()) {
      changes.push_back({MakeDeletedMark(ValueStep("")), ""});
    }
    return store_.Change(own_, changes);
  }

  bool Write(const std::string& step, std::string_view text) {
    return store_.Change(own_, {{AppendStep(key_, step), std::string(text)}});
  }

  bool Delete(const std::string& step) {
    const SettingsKey entry = AppendStep(key_, step);
    const bool machines = IsInstalledEntryVisible(step) && store_.Has(SettingsRoot::kMachine, entry);
    if (!machines && !store_.Has(own_, entry)) return false;
    std::vector<SettingsChange> changes = {{entry, std::nullopt}};
    if (machines) changes.push_back({MakeDeletedMark(step), ""});
    // Add an empty entry for the key itself. Otherwise, the key would no longer exist after its last subkey
    // or value has been deleted.
    if (!key_.empty() && !store_.Read(own_, key_)) changes.push_back({key_, ""});
    return store_.Change(own_, changes);
  }

 private:
  SettingsKey MakeDeletedMark(const std::string& step) const {
    return AppendStep(key_, common::kDeletedPrefix + step);
  }
  bool IsInstalledEntryVisible(const std::string& step) const {
    return layered_ && !store_.Read(own_, MakeDeletedMark(step));
  }

  bool IsBelowDeletedKey() const {
    SettingsKey above;
    for (const std::string& step : key_) {
      if (store_.Read(own_, AppendStep(above, common::kDeletedPrefix + step))) return true;
      above.push_back(step);
    }
    return false;
  }

  KeyStore direct_{false};
  KeyStore& store_;
  SettingsRoot own_;  // the root to which changes are written
  SettingsKey key_;
  bool layered_;  // true if entries of the installation are visible unless the user's settings override them
};

KeyView MakeKeyView(const Key& key, const std::shared_ptr<KeyStore>& store) {
  return KeyView(store.get(), key.GetRoot(), common::MakeOptionKey(key.GetPath()));
}

}  // namespace

Key::Key(KeyRoot root, std::string_view path) : root_(root), path_(path) {}

Key Key::GetSubkey(std::string_view path) const {
  Key key = *this;
  if (!path.empty() && !path_.empty() && !path_.ends_with('\\')) key.path_ += '\\';
  key.path_ += path;
  return key;
}

Key Key::InBatch(const KeyBatch& batch) const {
  Key key = *this;
  key.store_ = batch.store_;
  return key;
}

bool Key::Exists() const {
  return MakeKeyView(*this, store_).Exists();
}

std::optional<Key> Key::Open(std::string_view path) const {
  Key key = GetSubkey(path);
  return key.Exists() ? std::optional(std::move(key)) : std::nullopt;
}

std::optional<Key> Key::Create(std::string_view path) const {
  Key key = GetSubkey(path);
  return key.Exists() || key.Write("", "") ? std::optional(std::move(key)) : std::nullopt;
}

bool Key::Delete(std::string_view path) const {
  if (path.find_first_not_of('\\') == std::string_view::npos) return false;
  SettingsKey parent = common::MakeOptionKey(GetSubkey(path).path_);
  const std::string step = parent.back();
  parent.pop_back();
  return KeyView(store_.get(), root_, parent).Delete(step);
}

std::optional<std::string> Key::Read(std::string_view name) const {
  const KeyView keyView = MakeKeyView(*this, store_);
  return name.empty() ? keyView.ReadDefault() : keyView.Read(ValueStep(name));
}

std::optional<int64_t> Key::ReadNumber(std::string_view name) const {
  const std::string text = Read(name).value_or("");
  const size_t start = std::min(text.find_first_not_of(" +"), text.size());
  int64_t number = 0;
  if (std::from_chars(text.data() + start, text.data() + text.size(), number).ec != std::errc()) return {};
  return number;
}

bool Key::Write(std::string_view name, std::string_view text) const {
  KeyView keyView = MakeKeyView(*this, store_);
  return name.empty() ? keyView.WriteDefault(text) : keyView.Write(ValueStep(name), text);
}

bool Key::WriteNumber(std::string_view name, int64_t number) const {
  return Write(name, std::to_string(number));
}

bool Key::DeleteValue(std::string_view name) const {
  KeyView keyView = MakeKeyView(*this, store_);
  return name.empty() ? keyView.Exists() && keyView.WriteDefault("") : keyView.Delete(ValueStep(name));
}

std::vector<std::string> Key::GetSubkeyNames() const {
  std::vector<std::string> names;
  for (KeyValue& entry : MakeKeyView(*this, store_).List(false)) names.push_back(std::move(entry.name));
  return names;
}

std::vector<KeyValue> Key::GetValues() const {
  return MakeKeyView(*this, store_).List(true);
}

KeyBatch::KeyBatch() : store_(std::make_shared<KeyStore>(true)) {}

KeyBatch::~KeyBatch() {
  store_->EndBatch();
}

bool KeyBatch::Commit() {
  bool written = true;
  for (const auto& [root, changes] : store_->EndBatch()) written &= platform::ChangeSettings(root, changes);
  return written;
}

bool KeyBatch::CommitWithUserFallback() {
  bool written = true;
  for (const auto& [root, changes] : store_->EndBatch()) {
    written &= platform::ChangeSettings(root, changes) ||
               (root == SettingsRoot::kMachine && platform::ChangeSettings(SettingsRoot::kUser, changes));
  }
  return written;
}

std::string PubPath_InsertPubPath(std::string_view path) {
  return common::ReplaceProductName(path);
}

}  // namespace uikit
