// Reads the codes that format characters, paragraphs, tables and cells. These codes can be part of the text,
// or they can be listed in another code.
#pragma once

#include "filters/flat/reading/parameters.h"
#include "filters/kit/formats.h"

namespace flat {

// The formats that these codes specify.
struct Formats {
  flt::CFltChar character;
  flt::CFltPara para;  // without borders and shading
  Borders borders;

  tagTAVTABLE table = flt::NewRecord<tagTAVTABLE>();
  tagTAVCELL cell = flt::NewRecord<tagTAVCELL>();
  flt::CellAttributes cellAttributes;

  // Only for definitions.
  uint32_t mode = FLTDEF_DEFAULT;
  std::optional<tagTAVID> id;
  uint32_t nextKind = FLTNEXT_NONE;
  std::string nextName;

  // These functions return complete formats with borders and shading. For tables and cells, they also take
  // the paragraph codes into account.
  tagTAVPARA GetPara() const;
  tagTAVTABLE GetTable() const;
  tagTAVCELL GetCell() const;
};

// These functions read the parameters of a single code.
void ReadCharacterCode(CodeWord code, Parameters& parameters, Formats& formats);
void ReadParagraphCode(CodeWord code, Parameters& parameters, Formats& formats);
void ReadTableCode(CodeWord code, Parameters& parameters, Formats& formats);
void ReadCellCode(CodeWord code, Parameters& parameters, Formats& formats);

}  // namespace flat
