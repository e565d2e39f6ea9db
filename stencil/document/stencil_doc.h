// A template and its file.
#pragma once

#include "stencil/editing/insertion.h"
#include "workbench/documents/document.h"

namespace stencil {

// The controls library must have been started: it encodes the queries.
class CStencilDoc : public workbench::Document {
 public:
  using MessageProc = std::function<void(const std::string& message)>;

  // A new document starts from the wizard's choices, when there are any.
  CStencilDoc(const Metrics& metrics, MessageProc showMessage, std::optional<WizardChoices> choices = {});

  Editor& GetEditor() { return editor_; }

  bool OnNewDocument() override;
  bool OnOpenDocument(const std::string& path) override;
  bool OnSaveDocument(const std::string& path) override;

 private:
  bool Fail(const std::string& message) const;

  Editor editor_;
  MessageProc showMessage_;
  std::optional<WizardChoices> choices_;
  bool hasWarnedOfEmptyQuery_ = false;  // that the template has no query
};

}  // namespace stencil
