#include "filters/rtf/writing/writer.h"

namespace rtf {

ToRTF::ToRTF(const flt::FilterStart& start)
    : FileWriter(start), spellsOutCellStyles_(flt::FltOptGetInt(start.options, "TransCellStyles", 0)) {}

int32_t ToRTF::Begin(const std::string&) {
  composer_.emplace(*this, out_, spellsOutCellStyles_);
  return 0;
}

int32_t ToRTF::End() {
  composer_->Finish();
  composer_.reset();
  return 0;
}

}  // namespace rtf
