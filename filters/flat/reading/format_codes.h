// The codes that format characters, paragraphs, tables and cells, in the text and in the lists of other
// codes.
#pragma once

#include "filters/flat/reading/parameters.h"
#include "filters/kit/formats.h"

namespace flat {

// What such codes have said.
struct Formats {
  flt::CFltChar character;
  flt::CFltPara para;  // but for its borders and shading
  Borders borders;

  tagTAVTABLE table = flt::NewRecord<tagTAVTABLE>();
  tagTAVCELL cell = flt::NewRecord<tagTAVCELL>();
  flt::CellAttributes cellAttributes;

  // Of a definition.
  uint32_t mode = FLTDEF_DEFAULT;
  std::optional<tagTAVID> id;
  uint32_t nextKind = FLTNEXT_NONE;
  std::string nextName;

  // Each with the borders, and with what the codes of a paragraph say of it.
  tagTAVPARA GetPara() const;
  tagTAVTABLE GetTable() const;
  tagTAVCELL GetCell() const;
};

// Each reads the parameters of one code of its class.
void ReadCharacterCode(CodeWord code, Parameters& parameters, Formats& formats);
void ReadParagraphCode(CodeWord code, Parameters& parameters, Formats& formats);
void ReadTableCode(CodeWord code, Parameters& parameters, Formats& formats);
void ReadCellCode(CodeWord code, Parameters& parameters, Formats& formats);

}  // namespace flat
