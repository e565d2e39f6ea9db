// The reader that has a word processor save the document as Rich Text, and hands that to the reader for it.
#pragma once

#include "filters/kit/entry_points.h"
#include "filters/word/converter/office.h"

namespace word::converter {

class FromW2K final : public flt::CFromFilter {
 public:
  using CFromFilter::CFromFilter;

  int32_t Parse(const std::string& path) override;

 private:
  // The file with the Rich Text; empty after a message.
  std::string Convert2RTF(const std::string& path);
  void ReportMissingOffice(const std::string& document) const;
  // Moves it to where the options want it kept. False when that fails.
  bool KeepRtfFile(const std::string& document, std::string* rtfPath) const;
  int32_t ImportUsingFilter(const std::string& rtf) const;

  Office office_;
};

ISMYFILE IsMyFile(const flt::FileCall& call);
std::vector<flt::OptionPage> DescribePages(const tagFLTOPTDATA& data);

}  // namespace word::converter
