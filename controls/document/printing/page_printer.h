// The pages of a print job, with their margins, header and footer. This class can be used for any kind of
// window. All measurements are in printer units. Failures are reported as exceptions.
#pragma once

#include "controls/document.h"

namespace document {

// Returns the area of the page that is inside the margins and that the printer can reach.
ZRECT GetPrintableArea(ZDC printer, const tagPAGEMARGINS& margins);

enum class Edge { kTop, kBottom };
// Lays out the text of a window as a header or footer, and prints it if `isPrinted` is true. Stores the area
// that it needs in `rect`. Returns an error code like an exported function.
int32_t LayOutPart(ZWND window, tagTAVPAGE* page, ZDC printer, uint32_t pageNumber, Edge edge, bool isPrinted,
                   ZRECT* rect);

class PagePrinter {
 public:
  // Throws if the user doesn't have the right to print. Generated text in the header and footer, such as the
  // query, is taken from `page`, which may be null.
  PagePrinter(tagTAV* infobase, tagTAVPAGE* page, ZDC printer, const tagPAGEMARGINS& margins,
              uint32_t firstNumber, const tagDOCUMENTPRINTOPTIONS& options = {});

  // Returns the area between the header and footer of the next page, without starting the page.
  ZRECT MeasureBody() { return LayOutParts(false); }
  // Starts the next page, prints its header and footer, and returns the area between them. If printing stops
  // before `EndPage` is called, the page remains open, and the host can cancel the job.
  ZRECT Start();
  void EndPage();

 private:
  // A hidden document window with the header or footer, which is an object of the class "Page Layout" in the
  // infobase. `window` is null if there is no such object.
  struct Part {
    Part() = default;
    Part(const Part&) = delete;
    ~Part();
    ZWND window = nullptr;
  };
  void Load(const char* partName, tagTAV* infobase, const tagDOCUMENTPRINTOPTIONS& options, Part* part) const;
  ZRECT LayOutParts(bool arePrinted);

  tagTAVPAGE* page_;
  ZDC printer_;
  tagPAGEMARGINS margins_;
  uint32_t number_;
  Part header_, footer_;
};

}  // namespace document
