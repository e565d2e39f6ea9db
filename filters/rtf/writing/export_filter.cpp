#include "filters/rtf/writing/export_filter.h"

namespace rtf {

ToRTF::ToRTF(const flt::FilterStartInfo& start)
    : FileWriter(start), expandsCellStyles_(flt::FltOptGetInt(start.options, "TransCellStyles", 0)) {}

int32_t ToRTF::BeginFile(const std::string&) {
  composer_.emplace(*this, out_, expandsCellStyles_);
  return 0;
}

int32_t ToRTF::EndFile() {
  composer_->FinishDocument();
  composer_.reset();
  return 0;
}

}  // namespace rtf
