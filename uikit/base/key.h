// Settings as keys with subkeys, one default value and named values. All values are texts. Names are compared
// without case, have any length and may hold any character; in a path a backslash separates them. What lies
// below "Software\Brixa" moves as a whole when a file "Brixa4.PRX" lies beside the program.
//
//   const Key window(KeyRoot::kUser, "Software\\Brixa\\4\\Brevio\\Window");
//   window.Write("Zoom", "120");
//   const int32_t zoom = window.ReadNumber("Zoom").value_or(100);
//
// An option of common/options.h is the default value of a subkey here.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace uikit {

enum class KeyRoot {
  kUser,
  kMachine,
  // The user's entries over the installation's. Every change goes to the user's root; an entry of the
  // installation that is deleted here is marked as deleted there.
  kBoth,
};

// The file types, below any root.
constexpr std::string_view kClassesPath = "Software\\Classes";

struct KeyValue {
  std::string name, text;
  bool operator==(const KeyValue&) const = default;
};

class KeyBatch;
class KeyStore;

// The place of a key, which need not exist. It holds nothing open and is copied freely. What changes
// something answers false when the store can't be written, which is then as before.
class Key {
 public:
  Key(KeyRoot root, std::string_view path);

  KeyRoot Root() const { return root_; }
  const std::string& Path() const { return path_; }
  // The place of a key below this one, in the same batch.
  Key GetSubkey(std::string_view path) const;
  // The same place, read and changed through a batch.
  Key InBatch(const KeyBatch& batch) const;

  bool Exists() const;
  // The key below this one, when it exists.
  std::optional<Key> Open(std::string_view path) const;
  // The key below this one, or this one. It is made when it is missing, and exists then while it is empty.
  std::optional<Key> Create(std::string_view path = {}) const;
  // Deletes a key below this one with all that it holds. False too when there is none or the path is empty.
  bool Delete(std::string_view path) const;

  // An empty name means the default value, which every key that exists has, if only an empty one.
  std::optional<std::string> Read(std::string_view name = {}) const;
  // None when the value is missing or does not begin with a decimal number.
  std::optional<int64_t> ReadNumber(std::string_view name) const;
  // These make the key when it is missing.
  bool Write(std::string_view name, std::string_view text) const;
  bool WriteNumber(std::string_view name, int64_t number) const;
  // False too when there is no such value.
  bool DeleteValue(std::string_view name) const;

  // Sorted by name as texts: "10" comes before "2". The default value is not listed.
  std::vector<std::string> Subkeys() const;
  std::vector<KeyValue> Values() const;

 private:
  KeyRoot root_;
  std::string path_;
  std::shared_ptr<KeyStore> store_;
};

// Changes that reach a root all at once, or not at all. The keys in a batch see its changes; nobody else does
// before `Commit`, and without that they are dropped. Afterwards its keys work as all others do.
//
//   KeyBatch batch;
//   const Key settings = Key(KeyRoot::kUser, path).In(batch);
//   ...
//   if (!batch.Commit()) ...
class KeyBatch {
 public:
  KeyBatch();
  ~KeyBatch();
  KeyBatch(const KeyBatch&) = delete;
  KeyBatch& operator=(const KeyBatch&) = delete;

  // Writes each root that has changes, once.
  bool Commit();
  // For registering: what the installation's root does not take goes to the user's.
  bool CommitWithUserFallback();

 private:
  friend class Key;
  std::shared_ptr<KeyStore> store_;
};

// The path as it is stored: with the name from "Brixa4.PRX" in place of "Brixa". Keys do this by themselves.
std::string PubPath_InsertPubPath(std::string_view path);

}  // namespace uikit
