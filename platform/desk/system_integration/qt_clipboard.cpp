#include "platform/desk/clipboard.h"

#include <QApplication>
#include <QClipboard>
#include <QImageReader>
#include <QMimeData>
#include <QPointer>
#include <QRegularExpression>

#include "platform/bitmap.h"
#include "platform/desk/desktop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window_system/qt_application.h"

namespace desk {
namespace {

constexpr uint32_t kFirstRegistered = 0xC000;
constexpr char kText[] = "text/plain";
constexpr char kPng[] = "image/png";
constexpr char kMetafile[] = "image/x-wmf";
// Qt's own type for images, from which it creates all image formats that other programs request.
constexpr char kAnyImage[] = "application/x-qt-image";

// The data that the program offers on the clipboard. Each format is rendered when it is requested for the
// first time, and then kept.
class OfferedData : public QMimeData {
 public:
  void Add(const QString& type, std::function<QVariant()> render) {
    if (!types_.contains(type)) types_ << type;
    formats_[type] = {std::move(render)};
  }

  void RenderAll() const {
    for (const QString& type : types_) Render(type);
  }

  QVariant Render(const QString& type) const {
    const auto found = formats_.find(type);
    if (found == formats_.end()) return {};
    Format& format = found->second;
    if (const auto render = std::exchange(format.render, nullptr))
      RunCatchingExceptions([&] { format.data = render(); });
    return format.data;
  }

  QStringList formats() const override { return types_; }

 protected:
  QVariant retrieveData(const QString& type, QMetaType) const override { return Render(type); }

 private:
  struct Format {
    std::function<QVariant()> render;
    QVariant data;
  };

  QStringList types_;
  mutable std::map<QString, Format> formats_;
};

struct Clipboard {
  QStringList registered;
  std::unique_ptr<OfferedData> open;
  int openOffers = 0;
  QPointer<OfferedData> committed;
  QPointer<QClipboard> watched;
  // The types of the data on the clipboard, as reported by the program that owns the data. Cleared when the
  // clipboard changes.
  std::optional<QStringList> types;
};

Clipboard& TheClipboard() {
  static auto* clipboard = new Clipboard;
  return *clipboard;
}

QString GetMimeType(uint32_t format) {
  if (format == CF_TEXT) return kText;
  if (format == CF_BITMAP || format == CF_DIB) return kPng;
  if (format == CF_METAFILEPICT) return kMetafile;
  return format >= kFirstRegistered ? TheClipboard().registered.value(format - kFirstRegistered) : QString();
}

// Returns 0 if the type is not registered.
uint32_t FindFormat(const QString& type) {
  if (type == kText) return CF_TEXT;
  if (type == kPng || type == kAnyImage) return CF_BITMAP;
  if (type == kMetafile) return CF_METAFILEPICT;
  const qsizetype index = TheClipboard().registered.indexOf(type);
  return index < 0 ? 0 : kFirstRegistered + static_cast<uint32_t>(index);
}

const QMimeData& GetContents() {
  Desk_InitializeToolkit();
  static const auto* nothing = new QMimeData;
  const QMimeData* data = QApplication::clipboard()->mimeData();
  return data ? *data : *nothing;
}

// Returns the types of the data on the clipboard. If the program that owns the data doesn't respond, this
// takes several seconds, and the clipboard is considered empty. The result is therefore kept until the
// clipboard changes.
const QStringList& GetOfferedTypes() {
  Desk_InitializeToolkit();
  Clipboard& clipboard = TheClipboard();
  if (clipboard.watched != QApplication::clipboard()) {
    clipboard.watched = QApplication::clipboard();
    clipboard.types.reset();
    QObject::connect(clipboard.watched, &QClipboard::dataChanged, [&clipboard] { clipboard.types.reset(); });
  }
  if (!clipboard.types) clipboard.types = GetContents().formats();
  return *clipboard.types;
}

}  // namespace

uint32_t Clip_RegisterFormat(std::string_view name) {
  static const QRegularExpression kOthers("[^a-z0-9]+");
  const QString type = name.find('/') != name.npos
                           ? ToQt(name)
                           : "application/x-" + ToQt(name).toLower().replace(kOthers, "-");
  if (FindFormat(type) == 0) TheClipboard().registered << type;
  return FindFormat(type);
}

std::string Clip_MimeType(uint32_t format) {
  return FromQt(GetMimeType(format));
}

ClipOffer::ClipOffer() {
  Desk_InitializeToolkit();
  if (TheClipboard().openOffers++ == 0) TheClipboard().open = std::make_unique<OfferedData>();
}

ClipOffer::~ClipOffer() {
  if (--TheClipboard().openOffers == 0) TheClipboard().open.reset();
}

void ClipOffer::Add(uint32_t format, std::function<std::string()> render) {
  if (GetMimeType(format) == kPng)
    AddPicture([render] { return FromQt(QImage::fromData(QByteArray::fromStdString(render()), "PNG")); });
  else if (!GetMimeType(format).isEmpty())
    TheClipboard().open->Add(GetMimeType(format), [render] { return QByteArray::fromStdString(render()); });
}

void ClipOffer::Add(uint32_t format, std::string bytes) {
  Add(format, [bytes = std::move(bytes)] { return bytes; });
}

void ClipOffer::AddPicture(std::function<Picture()> render) {
  OfferedData* data = TheClipboard().open.get();
  data->Add(kAnyImage, [render] { return ToImage(render()); });
  data->Add(kPng, [data] {
    return QByteArray::fromStdString(FromQt(data->Render(kAnyImage).value<QImage>()).ToPng());
  });
}

void ClipOffer::Commit() {
  Clipboard& clipboard = TheClipboard();
  if (clipboard.openOffers > 1) return;
  clipboard.committed = std::exchange(clipboard.open, std::make_unique<OfferedData>()).release();
  QApplication::clipboard()->setMimeData(clipboard.committed);
}

std::vector<uint32_t> Clip_Formats() {
  std::vector<uint32_t> formats;
  for (const QString& type : GetOfferedTypes())
    if (const uint32_t format = FindFormat(type); format != 0 && std::ranges::count(formats, format) == 0)
      formats.push_back(format);
  return formats;
}

bool Clip_HasFormat(uint32_t format) {
  return std::ranges::count(Clip_Formats(), FindFormat(GetMimeType(format))) > 0;
}

std::optional<std::string> Clip_GetData(uint32_t format) {
  if (!Clip_HasFormat(format)) return std::nullopt;
  if (format == CF_TEXT) {
    // Some programs, such as PDF viewers, separate letters from their accents. Combine them again, because
    // documents can only contain the complete letters.
    return GetContents()
        .text()
        .normalized(QString::NormalizationForm_C)
        .replace("\r\n", "\n")
        .replace('\r', '\n')
        .remove(QChar::Null)
        .toStdString();
  }
  if (GetMimeType(format) != kPng) return GetContents().data(GetMimeType(format)).toStdString();
  const Picture picture = Clip_GetPicture();
  return picture ? std::optional(picture.ToPng()) : std::nullopt;
}

Picture Clip_GetPicture() {
  if (!Clip_HasFormat(CF_BITMAP)) return {};
  // By default, Qt rejects pictures that need more than 128 MB. Increase this limit, so that it is sufficient
  // for `kMaxPixels` pixels with 8 bytes each.
  QImageReader::setAllocationLimit(platform::kMaxPixels * 8 / (1 << 20) + 1);
  const QMimeData& data = GetContents();
  return FromQt(data.hasImage() ? data.imageData().value<QImage>()
                                : QImage::fromData(data.data(kPng), "PNG"));
}

void Clip_Clear() {
  Desk_InitializeToolkit();
  QApplication::clipboard()->clear();
}

void Clip_RenderOfferedFormats() {
  if (const OfferedData* data = TheClipboard().committed) data->RenderAll();
}

}  // namespace desk
