// The module that merges the texts of a shadow and its master, in the language of the infobase.
#pragma once

#include "common/shared_library.h"
#include "engine/model/infobase.h"
#include "language/reconcile/srv_rec.h"

namespace engine {

class ReconcileModule final : public InfobasePart {
 public:
  explicit ReconcileModule(CInfobase& infobase) : infobase_(infobase) {}

  // Finds and loads it, once for an open infobase: the one that is registered for the locale, else the
  // infobase's language module. Throws msg::kMissingReconcileModule when neither merges texts.
  void Load();

  SrvRec_ReconcileInit_Func* SrvRec_ReconcileInit = nullptr;
  SrvRec_ReconcileText_Func* SrvRec_ReconcileText = nullptr;
  SrvRec_ReconcileTerminate_Func* SrvRec_ReconcileTerminate = nullptr;

 private:
  bool Bind(const std::string& file);

  CInfobase& infobase_;
  common::CSharedLibrary library_;
};

}  // namespace engine
