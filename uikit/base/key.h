// Settings, stored as keys with subkeys, one default value and any number of named values. All values are
// strings. Names ignore case, and can have any length and contain any characters; in a path, they are
// separated by backslashes. If the program's folder contains a file "Brixa4.PRX", the name in that file
// replaces "Brixa" in all paths under "Software\Brixa".
//
//   const Key window(KeyRoot::kUser, "Software\\Brixa\\4\\Brevio\\Window");
//   window.Write("Zoom", "120");
//   const int32_t zoom = window.ReadNumber("Zoom").value_or(100);
//
// The options in common/registry_options.h are stored as the default values of subkeys.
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
  // The settings of the user and the installation together; the user's take precedence. Changes are always
  // written to the user's root. If an entry of the installation is deleted, it stays in the installation's
  // root and is marked as deleted in the user's.
  kBoth,
};

// the key for registered file types, in each root
constexpr std::string_view kClassesPath = "Software\\Classes";

struct KeyValue {
  std::string name, text;
  bool operator==(const KeyValue&) const = default;
};

class KeyBatch;
class KeyStore;

// The root and path of a key, which doesn't have to exist. Copies are cheap, and no file is kept open.
// Functions that change settings return false if the settings can't be written, and then leave them
// unchanged.
class Key {
 public:
  Key(KeyRoot root, std::string_view path);

  KeyRoot GetRoot() const { return root_; }
  const std::string& GetPath() const { return path_; }
  // Returns a key below this one. If this key belongs to a batch, the returned key belongs to it as well.
  Key GetSubkey(std::string_view path) const;
  // Returns the same key for use in a batch. Changes that are made through the returned key take effect when
  // the batch is committed.
  Key InBatch(const KeyBatch& batch) const;

  bool Exists() const;
  // Returns a key below this one, or nothing if it doesn't exist.
  std::optional<Key> Open(std::string_view path) const;
  // Returns a key below this one, or this key if the path is empty. Creates the key if it doesn't exist yet.
  // A key can exist without subkeys and values.
  std::optional<Key> Create(std::string_view path = {}) const;
  // Deletes a key below this one with all its subkeys and values. Returns false if there is no such key or if
  // the path is empty.
  bool Delete(std::string_view path) const;

  // Reads a value, or the default value if `name` is empty. Every existing key has a default value, although
  // that may be an empty string.
  std::optional<std::string> Read(std::string_view name = {}) const;
  // Returns nothing if the value is missing or doesn't start with a decimal number.
  std::optional<int64_t> ReadNumber(std::string_view name) const;
  // These functions create the key if it doesn't exist.
  bool Write(std::string_view name, std::string_view text) const;
  bool WriteNumber(std::string_view name, int64_t number) const;
  // Returns false if there is no such value, or if it can't be deleted.
  bool DeleteValue(std::string_view name) const;

  // Both lists are sorted by name as text, so "10" comes before "2". The default value isn't included.
  std::vector<std::string> GetSubkeyNames() const;
  std::vector<KeyValue> GetValues() const;

 private:
  KeyRoot root_;
  std::string path_;
  std::shared_ptr<KeyStore> store_;
};

// Collects changes to settings. For each root, `Commit` writes either all changes or none of them. Only keys
// that belong to the batch see its changes before `Commit`. If `Commit` isn't called, the changes are
// discarded. After `Commit`, the batch's keys can still be used, and write immediately.
//
//   KeyBatch batch;
//   const Key settings = Key(KeyRoot::kUser, path).InBatch(batch);
//   ...
//   if (!batch.Commit()) ...
class KeyBatch {
 public:
  KeyBatch();
  ~KeyBatch();
  KeyBatch(const KeyBatch&) = delete;
  KeyBatch& operator=(const KeyBatch&) = delete;

  // Writes the collected changes, with one write for each changed root. Returns false if any of these writes
  // fails.
  bool Commit();
  // Like `Commit`, but if the installation's settings can't be written, the changes to them are written to
  // the user's settings instead. For programs and libraries that register themselves.
  bool CommitWithUserFallback();

 private:
  friend class Key;
  std::shared_ptr<KeyStore> store_;
};

// Returns the path under which a key is stored: "Brixa" is replaced with the name from "Brixa4.PRX" if there
// is such a file. `Key` does this automatically.
std::string PubPath_InsertPubPath(std::string_view path);

}  // namespace uikit
