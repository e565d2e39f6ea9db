// The writer of the Rich Text Format. Links become plain text, levels plain styles, popups and notes
// endnotes.
#pragma once

#include <optional>

#include "filters/kit/filter.h"
#include "filters/rtf/writing/composer.h"

namespace rtf {

class ToRTF : public flt::FileWriter {
 public:
  explicit ToRTF(const flt::FilterStartInfo& start);

 private:
  int32_t BeginFile(const std::string& path) override;
  int32_t Write(const flt::Code& code) override { return composer_->Write(code); }
  int32_t EndFile() override;

  bool expandsCellStyles_;
  std::optional<Composer> composer_;
};

}  // namespace rtf
