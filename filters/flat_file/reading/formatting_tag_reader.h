// Reads the codes that format characters, paragraphs, tables and cells. Such a code is either part of the
// text or an item in the list of another code, such as the definition of a style.
#pragma once

#include "filters/flat_file/reading/tag_parameter_reader.h"
#include "filters/kit/character_and_paragraph_formats.h"

namespace flat {

// The formats that have been read so far.
struct Formats {
  flt::CFltChar character;
  flt::CFltPara para;  // the borders and the shading are in `borders`
  Borders borders;

  tagTAVTABLE table = flt::NewRecord<tagTAVTABLE>();
  tagTAVCELL cell = flt::NewRecord<tagTAVCELL>();
  flt::CellAttributes cellAttributes;

  // The following members are set only by codes that define something, such as a style.
  uint32_t mode = FLTDEF_DEFAULT;
  std::optional<tagTAVID> id;
  uint32_t nextKind = FLTNEXT_NONE;
  std::string nextName;

  // These functions return complete formats, which include the borders and the shading. Paragraph codes can
  // also specify properties of tables and cells, such as the alignment. These properties are included as
  // well.
  tagTAVPARA GetPara() const;
  tagTAVTABLE GetTable() const;
  tagTAVCELL GetCell() const;
};

// These functions read the parameters of a code and change `formats` accordingly.
void ReadCharacterCode(CodeWord code, TagParameterReader& parameters, Formats& formats);
void ReadParagraphCode(CodeWord code, TagParameterReader& parameters, Formats& formats);
void ReadTableCode(CodeWord code, TagParameterReader& parameters, Formats& formats);
void ReadCellCode(CodeWord code, TagParameterReader& parameters, Formats& formats);

}  // namespace flat
