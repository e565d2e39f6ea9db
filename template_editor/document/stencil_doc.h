// A document that contains a query template. It can be loaded from a file and saved
#pragma once

#include "app_framework/documents/document_base.h"
#include "template_editor/editing/template_control_insertion.h"

namespace template_editor {

// Call ZrCtrl_Initialize before using this class, because the controls library encodes the queries.
class CStencilDoc : public app_framework::DocumentBase {
 public:
  using MessageProc = std::function<void(const std::string& message)>;

  // If `choices` is given, a new document contains what the user chose in the wizard.
  CStencilDoc(const CoordinateConverter& metrics, MessageProc showMessage,
              std::optional<WizardChoices> choices = {});

  TemplateEditor& GetEditor() { return editor_; }

  bool OnNewDocument() override;
  bool OnOpenDocument(const std::string& path) override;
  bool OnSaveDocument(const std::string& path) override;

 private:
  bool Fail(const std::string& message) const;

  TemplateEditor editor_;
  MessageProc showMessage_;
  std::optional<WizardChoices> choices_;
  // What was wrong with the query when the template was last saved. The user is only warned again if this
  // changes.
  std::string lastWarning_;
};

}  // namespace template_editor
