/*
 * Opens and closes printed pages and calculates the space that is left for the body. The
 * constructor loads the header and footer into windows of their own, which LayOutParts then lays
 * out for the current page number. Call Start and EndPage in pairs; MeasureBody can be called
 * before Start to get the area in advance.
 */
#include "controls/document/printing/page_printer.h"

#include <algorithm>

#include "controls/document/printing/strings.enu.h"
#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/errors/strings.enu.h"
#include "platform/desk/drawing.h"
#include "platform/desk/printing.h"
#include "platform/desk/window.h"

namespace document {
namespace {

constexpr char kLayoutClass[] = "Page Layout";

void CheckPrinter(bool succeeded) {
  if (!succeeded) throw common::CException(ZRCTRL_FAILED, desk::Print_GetErrorText());
}

}  // namespace

ZRECT GetPrintableArea(ZDC printer, const tagPAGEMARGINS& margins) {
  const desk::PageMeasures page = desk::Print_GetPageMeasures(printer);
  const auto units = [&](int32_t twips) {
    // A twip is 1/1440 inch, so 720 twips at 600 dots per inch are 300 units. The 64-bit product
    // and the limit prevent an overflow with huge margins.
    return static_cast<int32_t>(
        std::min<int64_t>(int64_t{twips} * desk::Draw_Resolution(printer) / 1440, INT32_MAX / 2));
  };
  const ZRECT inner = {units(margins.left), units(margins.top), page.paper.width - units(margins.right),
                       page.paper.height - units(margins.bottom)};
  // Margins count from the edge of the paper, but printer coordinates start at the printable area.
  // With an offset of 100, a margin of 300 units starts at 200.
  return inner.Moved(-page.offset.x, -page.offset.y)
      .Intersected(ZRECT::FromPositionAndSize({}, page.printable));
}

PagePrinter::Part::~Part() {
  desk::Wnd_Destroy(window);
}

PagePrinter::PagePrinter(tagTAV* infobase, tagTAVPAGE* page, ZDC printer, const tagPAGEMARGINS& margins,
                         uint32_t firstNumber, const tagDOCUMENTPRINTOPTIONS& options)
    : page_(page), printer_(printer), margins_(margins), number_(firstNumber) {
  // Without an infobase, there is no header or footer, and the body fills the area inside the
  // margins.
  if (!infobase) return;
  if (!(Tav_GetSecurity(infobase) & TAV_RIGHT_PRINT)) controls::Fail(ZRCTRL_FAILED, msg::kNoRightToPrint);
  Load("Header", infobase, options, &header_);
  Load("Footer", infobase, options, &footer_);
}

void PagePrinter::Load(const char* partName, tagTAV* infobase, const tagDOCUMENTPRINTOPTIONS& options,
                       Part* part) const {
  tagTAVID id;
  tagTAVOBJECT* object = nullptr;
  if (Tav_GetObjectIDA(infobase, kLayoutClass, partName, &id) != TAV_OK ||
      Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &object) != TAV_OK) {
    // A missing part isn't an error. Its window stays null, and LayOutParts skips it.
    return;
  }
  ObjectReader reader(object);
  // The window is stored in `part` at once, so that it is destroyed if one of the following checks
  // throws.
  part->window = desk::Wnd_Create({.className = kDocumentClass, .style = 0});
  Document_SetPageMargins(part->window, &margins_);
  Document_SetPrintOptions(part->window, &options);
  controls::CheckLibraryCode(Document_SetInfobase(part->window, infobase));
  controls::CheckLibraryCode(Document_SetTxr(part->window, &reader));
}

ZRECT PagePrinter::LayOutParts(bool arePrinted) {
  ZRECT body = GetPrintableArea(printer_, margins_);
  const auto layOut = [&](const Part& part, Edge edge) {
    ZRECT area;
    controls::CheckLibraryCode(LayOutPart(part.window, page_, printer_, number_, edge, arePrinted, &area));
    return area;
  };
  // If the header ends at 500 and the footer starts at 5800, the body extends from 500 to 5800.
  if (header_.window) body.top = layOut(header_, Edge::kTop).bottom;
  if (footer_.window) body.bottom = layOut(footer_, Edge::kBottom).top;
  if (body.IsEmpty()) controls::Fail(ZRCTRL_FAILED, msg::kNoRoomOnPage);
  return body;
}

ZRECT PagePrinter::Start() {
  CheckPrinter(desk::Print_StartPage(printer_));
  const ZRECT body = LayOutParts(true);
  // The number changes only after the layout, so a preceding MeasureBody has used the same number
  // as this page.
  ++number_;
  return body;
}

void PagePrinter::EndPage() {
  CheckPrinter(desk::Print_EndPage(printer_));
}

}  // namespace document
