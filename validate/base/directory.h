// The validation directory, through which the steps hand on what they have found: the database VDB.DAT, the
// options and counters VDB.VWD, and the to-fix list. A failure is logged, and its result thrown.
#pragma once

#include <filesystem>

#include "filters/kit/messages.h"
#include "validate/base/data_tree.h"

namespace validate {

class ValidationDirectory {
 public:
  ValidationDirectory(const flt::Messages& messages, std::string path)
      : messages_(messages), path_(std::move(path)) {}

  // For a validation with these options.
  void Create(const WholeData& data) const;
  // After a run that checked only the syntax the tree has no names.
  void Load(ChkLksDataTree& tree) const;
  // The same for those who need the names.
  void LoadNames(ChkLksDataTree& tree) const;
  // When the names were saved.
  std::filesystem::file_time_type GetTime() const;
  void Save(ChkLksDataTree& tree) const;
  // Deletes what a validation has left.
  void Clear(std::string_view toFixExtension) const;

  std::string GetToFixPath(std::string_view extension) const;
  // An empty list leaves no file.
  void SaveToFixList(std::string_view extension, std::string_view text) const;

 private:
  std::string GetVDBPath() const { return path_ + "/VDB"; }
  std::string WholeDataPath() const { return GetVDBPath() + ".VWD"; }
  std::string DatabasePath() const { return GetVDBPath() + ".DAT"; }

  void CheckLibrary(const WholeData& data) const;
  [[noreturn]] void LogAndFail(int32_t result) const;
  std::string Read(const std::string& path, size_t maxSize, uint32_t version) const;
  void Write(const std::string& path, common::Bytes bytes) const;
  void Delete(const std::string& path) const;

  flt::Messages messages_;
  std::string path_;
};

// The extension that an option asks for, or "FIX" when that would name another file.
std::string GetToFixExtension(std::string_view requested);

// The last bytes of VDB.DAT are this sum of all before them.
uint64_t ComputeChecksum(common::Bytes bytes);

}  // namespace validate
