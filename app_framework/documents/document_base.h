// The base class for documents. A document is stored in one file and displayed in one child window.
#pragma once

#include <optional>
#include <string>

namespace app_framework {

class DocumentBase {
 public:
  DocumentBase() = default;
  virtual ~DocumentBase() = default;
  DocumentBase(const DocumentBase&) = delete;
  DocumentBase& operator=(const DocumentBase&) = delete;

  const std::string& GetTitle() const { return title_; }
  // A new document gets its title, such as "Note1", before `OnNewDocument` is called. After a document has
  // been opened or saved, its title is the name of the file.
  virtual void SetTitle(const std::string& title) { title_ = title; }

  // The full path of the file, or an empty string if the document has never been saved.
  const std::string& GetPathName() const { return path_; }
  void SetPathName(const std::string& path);

  // The content of the file when this program last read or saved it. Used to detect changes by other
  // programs.
  const std::optional<std::string>& GetStoredBytes() const { return storedBytes_; }
  void SetStoredBytes(std::optional<std::string> bytes) { storedBytes_ = std::move(bytes); }

  bool IsModified() const { return modified_; }
  void SetModifiedFlag(bool modified = true) { modified_ = modified; }

  // If one of these functions fails, it tells the user why and returns false. After a document has been
  // saved, the caller marks it as unmodified. When a document is created or opened, these functions can mark
  // it as modified themselves.
  virtual bool OnNewDocument() { return true; }
  virtual bool OnOpenDocument(const std::string& path) = 0;
  virtual bool OnSaveDocument(const std::string& path) = 0;

  // `CanSave` reports whether the command Save is enabled, and `NeedsName` whether it asks for a file name.
  virtual bool CanSave() const { return modified_; }
  virtual bool NeedsName() const { return path_.empty(); }

 private:
  std::string title_, path_;
  std::optional<std::string> storedBytes_;
  bool modified_ = false;
};

}  // namespace app_framework
