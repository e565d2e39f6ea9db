// The pages of one print job of any window: their margins, and the header and footer that the infobase has
// for them. Lengths are the printer's units. Failures are thrown.
#pragma once

#include "controls/document.h"

namespace document {

// What margins leave of the paper, as far as the printer reaches.
ZRECT GetPrintableArea(ZDC printer, const tagPAGEMARGINS& margins);

class PrintedPages {
 public:
  // Fails without the right to print. The page, which may be null, answers the fields of header and footer.
  PrintedPages(tagTAV* infobase, tagTAVPAGE* page, ZDC printer, const tagPAGEMARGINS& margins,
               uint32_t firstNumber, const tagDOCUMENTPRINTOPTIONS& options = {});

  // Starts the next page, prints its header and footer, and gives the room between them. A page that is not
  // ended stays open, for the host to abort the job.
  ZRECT Start();
  void EndPage();

 private:
  // A hidden document window with the text of an object of the class "Page Layout"; null when there is none.
  struct Part {
    Part() = default;
    Part(const Part&) = delete;
    ~Part();
    ZWND window = nullptr;
  };
  void Load(const char* name, tagTAV* infobase, const tagDOCUMENTPRINTOPTIONS& options, Part* part) const;

  tagTAVPAGE* page_;
  ZDC printer_;
  tagPAGEMARGINS margins_;
  uint32_t number_;
  Part header_, footer_;
};

}  // namespace document
