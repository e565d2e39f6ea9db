// The library that merges a shadow's texts with those of its master. The language of the infobase determines
// which library is used.
#pragma once

#include "common/shared_library_loader.h"
#include "engine/model/infobase.h"
#include "language/record_merging/record_text_merging_interface.h"

namespace engine {

class TextMergingPluginLoader final : public InfobasePart {
 public:
  explicit TextMergingPluginLoader(CInfobase& infobase) : infobase_(infobase) {}

  // Finds the library and loads it, once for each open infobase. This is the library that is registered for
  // the infobase's locale or, if there is none, the infobase's language module. Throws
  // msg::kMissingReconcileModule if neither of them can merge texts.
  void Load();

  SrvRec_ReconcileInit_Func* SrvRec_ReconcileInit = nullptr;
  SrvRec_ReconcileText_Func* SrvRec_ReconcileText = nullptr;
  SrvRec_ReconcileTerminate_Func* SrvRec_ReconcileTerminate = nullptr;

 private:
  bool LoadModule(const std::string& file);

  CInfobase& infobase_;
  common::CSharedLibrary library_;
};

}  // namespace engine
