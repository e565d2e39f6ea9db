// Prints documents, to a printer or into a PDF file. Each document is first written to a temporary PDF file
// without a name, and passed on only when it is complete. Qt could not cancel a document that it prints
// directly.
#include "platform/desk/printing.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QPdfWriter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QTemporaryFile>

#include "platform/default_paper_size.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/drawing/surface.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/system_integration/pdf_jpeg_embedder.h"
#include "platform/desk/system_integration/print_spooler.h"
#include "platform/error_text.h"
#include "platform/file_replacement.h"
#include "platform/path.h"

namespace desk {
namespace {

constexpr int kResolution = 600;
constexpr int kTwipsPerInch = 1440;
constexpr size_t kReserve = 64 << 20;
constexpr qsizetype kMaxKeptBytes = 64 << 20;

std::string& LastError() {
  static auto* error = new std::string;
  return *error;
}

int lastFileError = 0;

bool Fail(std::string error, int fileError = 0) {
  LastError() = std::move(error);
  lastFileError = fileError;
  return false;
}

QPrinterInfo FindPrinter(const PrintSetup& setup) {
  Desk_InitializeToolkit();
  if (!setup.file.empty()) return {};
  return setup.printer.empty() ? QPrinterInfo::defaultPrinter()
                               : QPrinterInfo::printerInfo(ToQt(setup.printer));
}

QList<QPageSize> PageSizes(const QPrinterInfo& printer) {
  QList<QPageSize> sizes = printer.supportedPageSizes();
  if (!sizes.isEmpty()) return sizes;
  for (const auto id : {QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::B5, QPageSize::Letter,
                        QPageSize::Legal, QPageSize::Executive, QPageSize::Tabloid})
    sizes << QPageSize(id);
  return sizes;
}

QPageSize PageSize(const PrintSetup& setup, const QPrinterInfo& printer) {
  for (const QPageSize& size : PageSizes(printer))
    if (size.key() == ToQt(setup.paper)) return size;
  if (printer.defaultPageSize().isValid()) return printer.defaultPageSize();
  return QPageSize(platform::IsLetterUsual() ? QPageSize::Letter : QPageSize::A4);
}

Sides ToSides(QPrinter::DuplexMode mode) {
  if (mode == QPrinter::DuplexShortSide) return Sides::kShortEdge;
  return mode == QPrinter::DuplexLongSide || mode == QPrinter::DuplexAuto ? Sides::kLongEdge : Sides::kOne;
}

Paper ToPaper(const QPageSize& size) {
  return {FromQt(size.key()), FromQt(size.name()), FromQt(size.sizePixels(kTwipsPerInch))};
}

QPageLayout MakeLayout(const PrintSetup& setup, const QPrinterInfo& printer) {
  QPageLayout layout(PageSize(setup, printer),
                     setup.landscape ? QPageLayout::Landscape : QPageLayout::Portrait, {});
  if (printer.isNull()) return layout;
  QPrinter device(printer);
  device.setPageSize(layout.pageSize());
  device.setPageOrientation(layout.orientation());
  QPageLayout limits = device.pageLayout();
  limits.setUnits(layout.units());
  layout.setMargins(limits.minimumMargins());
  return layout;
}

// The members of a print job that must be created before its base class `Surface`, whose constructor uses
// them.
struct Document {
  QTemporaryFile bytes{QFile::decodeName(platform::GetLargeTempPath().c_str()) + "/XXXXXX"};
  QPdfWriter writer{&bytes};
  QPainter pagePainter;
};

struct Job : Document, Surface {
  Job() : Surface(pagePainter, kResolution) {
    isPrinter = true;
    bytes.open();
  }
  ~Job() override { EndPainting(); }

  // Qt stores an image only once if the same object is drawn several times. But pictures are loaded again for
  // each page. So this function keeps a list of images, and returns an earlier one with the same pixels. If
  // the images in the list take up too much memory, the list is cleared, and an image may then be stored once
  // more.
  QImage GetSharedImage(const QImage& image) override {
    QCryptographicHash hash(QCryptographicHash::Sha1);
    hash.addData(QByteArrayView(image.constBits(), image.sizeInBytes()));
    for (const QRgb color : image.colorTable()) hash.addData(QByteArray::number(color, 16));
    const auto key = std::tuple(hash.result(), image.width(), image.height(), image.format());
    if (const auto known = images.find(key); known != images.end()) return known->second;
    if ((keptBytes += image.sizeInBytes()) > kMaxKeptBytes) {
      images.clear();
      keptBytes = image.sizeInBytes();
    }
    return images[key] = image;
  }

  bool EndPainting() {
    reserve.reset();
    while (saveCount > 0) Draw_Restore(this);
    return pagePainter.isActive() && pagePainter.end();
  }

  // This memory is released just before a document is finished or canceled. Qt needs some memory for that,
  // and would terminate the program if there were none left. As long as nothing is written to this block, it
  // only takes up address space and no physical memory.
  std::unique_ptr<char[]> reserve{new (std::nothrow) char[kReserve]};
  PrintSetup setup;
  QString printerName;
  platform::FileReplacement file;
  int pages = 0;
  PdfJpegEmbedder jpegs{bytes};
  std::map<std::tuple<QByteArray, int, int, QImage::Format>, QImage> images;
  qsizetype keptBytes = 0;
};

bool FileResult(int error) {
  return error == 0 || Fail(platform::GetErrorText(error), error);
}

bool WriteFile(Job& job) {
  const qint64 size = job.bytes.size();
  const uchar* const bytes = job.bytes.map(0, size);
  platform::CFile& file = job.file.GetFile();
  if (!bytes) return Fail(FromQt(job.bytes.errorString()));
  return FileResult(file.WriteAt(0, bytes, size) ? job.file.Commit() : file.SystemError());
}

bool SendToPrinter(const Job& job, const std::function<bool()>& shouldContinue) {
  constexpr const char* kSides[] = {"one-sided", "two-sided-long-edge", "two-sided-short-edge"};
  std::string error;
  return SpoolDocument(job.bytes.handle(),
                       {"-d", job.printerName, "-t", job.writer.title(), "-n",
                        QString::number(std::max(job.setup.copies, 1)), "-o",
                        "media=" + job.writer.pageLayout().pageSize().key(), "-o",
                        QString("sides=") + kSides[static_cast<int>(job.setup.sides)], "-o",
                        job.setup.collate ? "collate=true" : "collate=false", "-o", "print-scaling=none"},
                       shouldContinue, &error) ||
         Fail(error);
}

}  // namespace

std::vector<PrinterInfo> Print_ListPrinters() {
  Desk_InitializeToolkit();
  std::vector<PrinterInfo> printers;
  for (const QPrinterInfo& printer : QPrinterInfo::availablePrinters())
    printers.push_back({FromQt(printer.printerName()), FromQt(printer.description()), printer.isDefault(),
                        ToSides(printer.defaultDuplexMode())});
  return printers;
}

std::vector<Paper> Print_ListPapers(const PrintSetup& setup) {
  std::vector<Paper> papers;
  for (const QPageSize& size : PageSizes(FindPrinter(setup))) papers.push_back(ToPaper(size));
  return papers;
}

Paper Print_GetSelectedPaper(const PrintSetup& setup) {
  return ToPaper(PageSize(setup, FindPrinter(setup)));
}

ZDC Print_BeginDocument(const PrintSetup& setup, std::string_view title) {
  lastFileError = 0;
  const QPrinterInfo printer = FindPrinter(setup);
  auto job = std::make_unique<Job>();
  job->setup = setup;
  job->printerName = printer.printerName();
  job->writer.setTitle(ToQt(title));
  job->writer.setCreator(QCoreApplication::applicationName());
  job->writer.setResolution(kResolution);
  job->writer.setPageLayout(MakeLayout(setup, printer));

  const bool hasTarget = setup.file.empty() ? !printer.isNull() || Fail(std::strerror(ENODEV))
                                            : FileResult(job->file.Begin(setup.file));
  const bool hasRoom = (job->reserve || Fail(std::strerror(ENOMEM))) &&
                       (job->bytes.isOpen() || Fail(FromQt(job->bytes.errorString())));
  if (!hasTarget || !hasRoom || !(job->pagePainter.begin(&job->writer) || Fail(std::strerror(ENOMEM))))
    return nullptr;
  job->pagePainter.setRenderHint(QPainter::LosslessImageRendering);
  return job.release();
}

PageMeasures Print_GetPageMeasures(ZDC surface) {
  if (const auto* job = dynamic_cast<Job*>(surface)) {
    const QPageLayout layout = job->writer.pageLayout();
    const QRect printable = layout.paintRectPixels(kResolution);
    return {FromQt(layout.fullRectPixels(kResolution).size()), FromQt(printable.topLeft()),
            FromQt(printable.size())};
  }
  return surface ? PageMeasures{surface->recordedSize, {}, surface->recordedSize} : PageMeasures{};
}

bool Print_StartPage(ZDC surface) {
  // Qt has already started the first page, so only later pages need a call to `newPage`.
  if (auto* job = dynamic_cast<Job*>(surface)) {
    if (job->pages++ == 0 || job->writer.newPage()) return true;
    // Qt also fails here if an earlier page couldn't be written to the temporary file.
    return job->bytes.error() != QFile::NoError ? FileResult(platform::kDiskFull)
                                                : Fail(std::strerror(ENOMEM));
  }
  if (!surface || !surface->lines) return Fail(std::strerror(ENODEV));
  surface->lines->push_back("page");
  return true;
}

bool Print_EndPage(ZDC surface) {
  return (surface && (surface->isPrinter || surface->lines)) || Fail(std::strerror(ENODEV));
}

bool Print_DrawJpeg(ZDC surface, const RectF& rect, std::string_view jpegBytes) {
  auto* const job = dynamic_cast<Job*>(surface);
  return job && job->jpegs.Draw(job->painter, job->SnapToPixels(ToQt(rect)), jpegBytes);
}

bool Print_FinishDocument(ZDC surface, const std::function<bool()>& shouldContinue) {
  const std::unique_ptr<Job> job(dynamic_cast<Job*>(surface));
  if (!job) return Fail(std::strerror(ENODEV));
  if (job->pages == 0) return true;
  if (!job->EndPainting()) return Fail(std::strerror(ENOMEM));
  if (!job->jpegs.Append()) return FileResult(platform::kDiskFull);
  return job->setup.file.empty() ? SendToPrinter(*job, shouldContinue) : WriteFile(*job);
}

void Print_AbortDocument(ZDC surface) {
  delete dynamic_cast<Job*>(surface);
}

std::string Print_GetErrorText() {
  return LastError();
}

int Print_GetFileError() {
  return lastFileError;
}

}  // namespace desk
