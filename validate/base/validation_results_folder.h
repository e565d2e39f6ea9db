// The validation directory, which the steps of a validation use to exchange data. It contains the database
// VDB.DAT, the file VDB.VWD with options and counters, and the to-fix list, which contains the names with
// errors. If a function fails, it logs the reason and throws the error code.
#pragma once

#include <filesystem>

#include "filters/kit/messages.h"
#include "validate/base/cross_reference_database.h"

namespace validate {

class ValidationResultsFolder {
 public:
  ValidationResultsFolder(const flt::Messages& messages, std::string path)
      : messages_(messages), path_(std::move(path)) {}

  // Creates the directory for a validation with these options.
  void Create(const WholeData& data) const;
  // Reads the results of a validation. If only the syntax was checked, `tree` contains no names.
  void Load(ChkLksDataTree& tree) const;
  // Like Load, but fails if the directory contains no names.
  void LoadNames(ChkLksDataTree& tree) const;
  // Returns the time at which the names were saved.
  std::filesystem::file_time_type GetTime() const;
  void Save(ChkLksDataTree& tree) const;
  // Deletes the files from an earlier validation.
  void Clear(std::string_view toFixExtension) const;

  std::string GetToFixPath(std::string_view extension) const;
  // If the list is empty, its file is deleted.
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

// Returns the file extension for the to-fix list. If the requested extension is unusable, for example because
// it belongs to another file in the directory, returns "FIX".
std::string GetToFixExtension(std::string_view requestedExtension);

// Returns the checksum of these bytes. VDB.DAT ends with the checksum of all bytes before it.
uint64_t ComputeFileChecksum(common::Bytes bytes);

}  // namespace validate
