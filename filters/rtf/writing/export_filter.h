// Exports Rich Text Format. Jumps and web links become hyperlinks, and levels become paragraph styles. Popups
// and notes become endnotes.
#pragma once

#include <optional>

#include "filters/kit/filter.h"
#include "filters/rtf/writing/rtf_document_writer.h"

namespace rtf {

class ToRTF : public flt::FileWriter {
 public:
  explicit ToRTF(const flt::FilterStartInfo& start);

 private:
  int32_t BeginFile(const std::string& path) override;
  int32_t Write(const flt::Code& code) override { return composer_->Write(code); }
  int32_t EndFile() override;

  bool expandsCellStyles_;
  std::optional<RtfDocumentWriter> composer_;
};

}  // namespace rtf
