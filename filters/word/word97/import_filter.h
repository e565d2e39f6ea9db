// The import filter for documents of Word 97, of later versions, and of other programs that use this format.
#pragma once

#include "filters/kit/entry_point_macros.h"
#include "filters/word/conversion/document_importer.h"

namespace word::modern {

class CFromWord97 final : public DocumentImporter {
 public:
  explicit CFromWord97(const flt::FilterStartInfo& start);

 private:
  std::unique_ptr<Document> Open(ImportedDocumentStream& out) override;
  void SendDocumentText(Import& import) override;
};

ISMYFILE IsMyFile(const flt::FileCall& call);
std::vector<flt::OptionPage> GetOptionPages(const tagFLTOPTDATA& data);

}  // namespace word::modern
