// Merges texts with a library (`TextMergingPluginLoader`), and provides the functions of the engine that this
// library needs.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/reconcile/text_merging_plugin_loader.h"

namespace engine {

// One version of a record's text.
struct TextVersion {
  storage::CTransaction* source = nullptr;
  storage::VSTREAM_PARTITION partition = storage::VSTREAM_PARTITION::kRecordText;
  storage::VHANDLE text;  // null if the text is empty
  uint16_t compression = 0;
  // Whether the master has deleted the record. In this case, the merged text contains a remark about this
  // instead of the version's text.
  bool isRemoved = false;
  std::optional<std::vector<uint8_t>> loadedText;  // used instead of the stored text, if it is set
};
using RecordVersions = std::array<TextVersion, 3>;  // indexed by SRVREC_SHADOW and so on

class TextMerger : private RECONCILECALLBACK {
 public:
  // Throws an exception if the library returns an error.
  TextMerger(CInfobase& infobase, uint32_t kind, uint32_t options);
  ~TextMerger();
  TextMerger(const TextMerger&) = delete;
  TextMerger& operator=(const TextMerger&) = delete;

  // Merges all versions into one text. Returns nothing if the library doesn't write a text. Throws an
  // exception if it returns an error.
  std::optional<std::vector<uint8_t>> Merge(const RecordVersions& versions);

 private:
  struct Functions;  // functions that the library can call
  void Check(int32_t resultCode) const;

  CInfobase& infobase_;
  TextMergingPluginLoader& module_;
  const uint32_t kind_, options_;
  const RecordVersions* versions_ = nullptr;
  std::vector<std::unique_ptr<tagRECONWRITE>> writers_;
  std::vector<std::unique_ptr<tagRECONPAGE>> pages_;
  std::optional<std::vector<uint8_t>> merged_;
};

}  // namespace engine
