// Printing, to a printer of the system or into a PDF file.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

struct Paper {
  std::string id;    // "A4", "Letter": the same in every language
  std::string name;  // for the user
  ZSIZE twips;       // upright
};

enum class Sides { kOne, kLongEdge, kShortEdge };

struct PrinterInfo {
  std::string name;
  std::string description;
  bool isDefault = false;
  Sides sides = Sides::kOne;  // as the printer is set
};

struct PrintSetup {
  std::string printer;  // empty for the default one
  std::string file;     // when given, a PDF file is written and no printer is used
  std::string paper;    // an id; empty for the printer's or the locale's own
  bool landscape = false;
  int32_t copies = 1;  // these three are for printers alone
  bool collate = true;
  Sides sides = Sides::kOne;
};

DESK_EXPORT std::vector<PrinterInfo> Print_ListPrinters();
// What the setup's printer or file can take, and what it would take now.
DESK_EXPORT std::vector<Paper> Print_ListPapers(const PrintSetup& setup);
DESK_EXPORT Paper Print_GetSelectedPaper(const PrintSetup& setup);

// In the surface's units (`Draw_Resolution`). Its origin is the corner of the printable area.
struct PageMeasures {
  ZSIZE paper;
  ZPOINT offset;  // of the printable area on the paper
  ZSIZE printable;
};

// Begins a job and gives its surface, or null; see `Print_Error`. Nothing reaches printer or file before the
// job is finished. Every job ends in `Print_Finish` or `Print_Abort`, which free the surface.
DESK_EXPORT ZDC Print_Begin(const PrintSetup& setup, std::string_view title);
// These three also take a recording, as paper without a border, where a page begins with the line "page".
DESK_EXPORT PageMeasures Print_GetPageMeasures(ZDC surface);
// Clip and transform stay as they are.
DESK_EXPORT bool Print_StartPage(ZDC surface);
DESK_EXPORT bool Print_EndPage(ZDC surface);
// A JPEG file as it is, which keeps the document small. False when that is impossible: then draw its pixels.
DESK_EXPORT bool Print_DrawJpeg(ZDC surface, const RectF& rect, std::string_view file);
// False when the file cannot be written or the printer refuses. A job without pages gives nothing and is no
// failure. `goesOn` is asked again and again while the printer does not answer; when it says no, the job
// ends.
DESK_EXPORT bool Print_Finish(ZDC surface, const std::function<bool()>& shouldContinue = {});
// Leaves no file, and an older one of that name as it was.
DESK_EXPORT void Print_Abort(ZDC surface);
// The system's words for the last failure.
DESK_EXPORT std::string Print_GetErrorText();
// Its number (platform/error_text.h) when the file was at fault, else 0.
DESK_EXPORT int Print_GetFileError();

}  // namespace desk
