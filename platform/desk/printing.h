// Prints documents on a printer, or writes them to a PDF file.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

struct Paper {
  std::string id;    // "A4" or "Letter", for example; the same in every language
  std::string name;  // the name to display
  ZSIZE twips;       // size in portrait orientation
};

enum class Sides { kOne, kLongEdge, kShortEdge };

struct PrinterInfo {
  std::string name;
  std::string description;
  bool isDefault = false;
  Sides sides = Sides::kOne;  // the printer's default setting
};

struct PrintSetup {
  std::string printer;  // empty for the default printer
  std::string file;     // if not empty, a PDF file with this path is written instead
  std::string paper;    // a `Paper::id`; empty for the printer's default, or the locale's if it has none
  bool landscape = false;
  // These three members are only used for printers.
  int32_t copies = 1;
  bool collate = true;
  Sides sides = Sides::kOne;
};

DESK_EXPORT std::vector<PrinterInfo> Print_ListPrinters();
// These functions return the paper sizes that the printer or file in `setup` supports, and the one that is
// selected.
DESK_EXPORT std::vector<Paper> Print_ListPapers(const PrintSetup& setup);
DESK_EXPORT Paper Print_GetSelectedPaper(const PrintSetup& setup);

// The dimensions of a page, in surface units (see `Draw_Resolution`). The origin of the surface is the top
// left corner of the printable area.
struct PageMeasures {
  ZSIZE paper;
  ZPOINT offset;  // position of the printable area on the paper
  ZSIZE printable;
};

// Starts a print job and returns its surface. Returns null if this fails; see `Print_GetErrorText`. Nothing
// is sent to the printer or written to the file until the job is finished. Each job must end with
// `Print_FinishDocument` or `Print_AbortDocument`, which also delete the surface.
DESK_EXPORT ZDC Print_BeginDocument(const PrintSetup& setup, std::string_view title);
// These three functions also accept a `DrawingRecorder`. Its pages have no margins, and each page starts with
// the line "page".
DESK_EXPORT PageMeasures Print_GetPageMeasures(ZDC surface);
// The clip and the transform of the surface remain the same on the next page.
DESK_EXPORT bool Print_StartPage(ZDC surface);
DESK_EXPORT bool Print_EndPage(ZDC surface);
// Adds a JPEG file to the document without converting it, which keeps the document small. Returns false if
// this isn't possible. The caller must then draw the picture in the normal way.
DESK_EXPORT bool Print_DrawJpeg(ZDC surface, const RectF& rect, std::string_view jpegBytes);
// Prints the document or writes the file. Returns false if the file can't be written or the printer rejects
// the document. If the job has no pages, nothing is printed, but this isn't an error. As long as the printer
// doesn't respond, `shouldContinue` is called repeatedly. The job is canceled if it returns false.
DESK_EXPORT bool Print_FinishDocument(ZDC surface, const std::function<bool()>& shouldContinue = {});
// Cancels a print job. No file is written, and an existing file with the same name remains unchanged.
DESK_EXPORT void Print_AbortDocument(ZDC surface);
// Returns the system's error message for the last error.
DESK_EXPORT std::string Print_GetErrorText();
// Returns the number of the last error if it concerned the file (see platform/error_text.h); otherwise 0.
DESK_EXPORT int Print_GetFileError();

}  // namespace desk
