// The To filter (export filter) that writes infobases. Imports into an existing infobase use it as well.
#pragma once

#include <optional>

#include "filters/framework/infobase_writer/imported_document_writer.h"

namespace framework::infobase {

class InfobaseWriter : public flt::CToFilter {
 public:
  // Creates a filter for conversions. Each output is a new infobase, which is saved when the output is
  // closed.
  explicit InfobaseWriter(const flt::FilterStartInfo& start);
  // Creates a filter for imports into an infobase that the caller has opened and will save. This output is
  // open from the start. If `proc` isn't null, it receives the records instead of the infobase (see
  // `ImportedDocumentWriter`).
  InfobaseWriter(const flt::FilterStartInfo& start, tagTAV* infobase, TXRPROC proc, void* context);
  ~InfobaseWriter() override { InfobaseWriter::Close(); }

  int32_t Open(const std::string& path) override;
  int32_t WriteCode(const flt::Code& code) override;
  // Completes the output and saves it if this filter has created it. Returns the first error of the run, or
  // an error if something could not be saved. If the output is already closed, does nothing.
  int32_t Close() override;

 private:
  ImportedDocumentWriter::Options ReadOptions(flt::ImportTarget defaultTarget) const;

  FilterErrorLogger host_;
  tagTAV* ownedInfobase_ = nullptr;
  std::optional<ImportedDocumentWriter> writer_;
};

}  // namespace framework::infobase
