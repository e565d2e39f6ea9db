// Merges texts with the language module, and gives it the functions of the engine that it calls for that.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/reconcile/reconcile_module.h"

namespace engine {

// A version of a record's text, where it is stored.
struct TextVersion {
  storage::CTransaction* source = nullptr;
  storage::VSTREAM_PARTITION partition = storage::VSTREAM_PARTITION::kRecordText;
  storage::VHANDLE text;  // null: empty
  uint16_t compression = 0;
  bool isRemoved = false;  // the master no longer has the record: the merged text gets a remark instead
  std::optional<std::vector<uint8_t>> loadedText;  // the text itself, in place of a stored one
};
using RecordVersions = std::array<TextVersion, 3>;  // by the numbers in srv_rec.h

class ReconcileRun : private RECONCILECALLBACK {
 public:
  // Throws the error that the module returns.
  ReconcileRun(CInfobase& infobase, uint32_t kind, uint32_t options);
  ~ReconcileRun();
  ReconcileRun(const ReconcileRun&) = delete;
  ReconcileRun& operator=(const ReconcileRun&) = delete;

  // Returns one text of all versions, or none when the module writes none. Throws the error that the module
  // returns.
  std::optional<std::vector<uint8_t>> Merge(const RecordVersions& versions);

 private:
  struct Functions;  // those that the module may call
  void Check(int32_t result) const;

  CInfobase& infobase_;
  ReconcileModule& module_;
  const uint32_t kind_, options_;
  const RecordVersions* versions_ = nullptr;
  std::vector<std::unique_ptr<tagRECONWRITE>> writers_;
  std::vector<std::unique_ptr<tagRECONPAGE>> pages_;
  std::optional<std::vector<uint8_t>> merged_;
};

}  // namespace engine
