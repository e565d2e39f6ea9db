// What a program keeps in one file and shows in one child window.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace workbench {

class Document {
 public:
  Document() = default;
  virtual ~Document() = default;
  Document(const Document&) = delete;
  Document& operator=(const Document&) = delete;

  const std::string& GetTitle() const { return title_; }
  // A new document gets its title ("Note1") before `OnNewDocument`; one that was read or saved gets its
  // file's name afterwards.
  virtual void SetTitle(const std::string& title) { title_ = title; }

  // A full path; empty until it has a file.
  const std::string& GetPathName() const { return path_; }
  void SetPathName(const std::string& path);

  // The bytes of its file as they were last read or saved here.
  const std::optional<std::string>& GetStoredBytes() const { return storedBytes_; }
  void SetStoredBytes(std::optional<std::string> bytes) { storedBytes_ = std::move(bytes); }

  bool IsModified() const { return modified_; }
  void SetModifiedFlag(bool modified = true) { modified_ = modified; }

  // Each tells the user itself why it answers false. A document that was saved is no longer modified; in all
  // else the flag stays as these leave it.
  virtual bool OnNewDocument() { return true; }
  virtual bool OnOpenDocument(const std::string& path) = 0;
  virtual bool OnSaveDocument(const std::string& path) = 0;

  // Whether the command Save is enabled, and whether it asks for a name.
  virtual bool CanSave() const { return modified_; }
  virtual bool NeedsName() const { return path_.empty(); }

 private:
  std::string title_, path_;
  std::optional<std::string> storedBytes_;
  bool modified_ = false;
};

// None when it is no regular file or can't be read to its end.
std::optional<std::string> ReadWholeFile(const std::string& path);
// Writes beside the old file, which stays as it was unless all goes well. 0 or a `platform::FileError`.
int SaveWholeFile(const std::string& path, std::string_view bytes);

// Whether it is a regular file that may be read.
bool IsReadableFile(const std::string& path);
// The extension has its dot; the case does not matter.
bool HasExtension(std::string_view path, std::string_view extension);

}  // namespace workbench
