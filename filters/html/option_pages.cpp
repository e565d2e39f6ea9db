#include "filters/html/option_pages.h"

#include <algorithm>
#include <utility>

#include "filters/html/html.enu.h"
#include "filters/html/reading/reader_options.h"
#include "filters/kit/messages.h"
#include "filters/kit/recently_imported_urls.h"

namespace html {
namespace {

using namespace flt;
using Question = PageControls::MessageKind;

// A text option that needs additional code, for example to show a placeholder while the option is empty. Most
// other options are defined as an OptionRow.
struct TextField {
  int control;
  std::string option;
  std::string placeholder = {}, defaultText = {};
};

class PageWithFields : public PageProcedure {
 public:
  explicit PageWithFields(const tagFLTOPTDATA& data) : data_(data), messages_(data.tool) {}

  void OnOpen(PageControls& page) override {
    for (const TextField& field : fields_) {
      const std::string text = FltOptGetStr(data_.reader, field.option, field.defaultText);
      page.SetText(field.control, text.empty() ? field.placeholder : text);
    }
  }
  void OnApply(PageControls& page) override {
    for (const TextField& field : fields_) {
      std::string text = page.GetText(field.control);
      if (text == field.placeholder) text.clear();
      if (text != field.defaultText || (data_.reader && data_.reader->Read("", field.option)))
        Write(field.option, text);
    }
  }

 protected:
  void Write(std::string_view option, std::string_view text) const {
    data_.writer->BeginSection("", false);
    data_.writer->WriteEntry(option, text);
  }
  // Lets the user choose a file for the first field on the page.
  void Browse(PageControls& page, uint32_t title, uint32_t types) const {
    const TextField& field = fields_.front();
    const std::string now = page.GetText(field.control);
    if (const auto chosen = page.ChooseFile(messages_.GetString(title), messages_.GetString(types),
                                            now == field.placeholder ? "" : now))
      page.SetText(field.control, *chosen);
  }

  const tagFLTOPTDATA& data_;
  const Messages messages_;
  std::vector<TextField> fields_;
};

class GeneralPage final : public PageWithFields {
 public:
  enum Control {
    kBrowser = 1012,
    kBrowse,
    kHistoryCount = 1018,
    kErase = 1027,
    kMaxDocs = 1029,
    kMaxOutput = 1031,
    kMaxObject = 1033,
    kCheckSizes = 10007
  };

  explicit GeneralPage(const tagFLTOPTDATA& data) : PageWithFields(data) {
    fields_ = {{kBrowser, "Browser", messages_.GetString(msg::kDefaultBrowser)}};
  }
  static std::vector<OptionRow> Rows() {
    return {
        NumberRow(kMaxDocs, "MaxDocs", kDefaultMaxDocs, 0, 99999), CheckRow(kCheckSizes, "CheckFileSize"),
        NumberRow(kMaxOutput, "MaxOutput", kDefaultMaxOutput, 0, 999999, 5).EnableWhenChecked(kCheckSizes),
        NumberRow(kMaxObject, "MaxObject", kDefaultMaxObject, 0, 999999, 5).EnableWhenChecked(kCheckSizes),
        NumberRow(kHistoryCount, "HistoryCount", 10, 0, 999)};
  }

  void OnCommand(PageControls& page, int control) override {
    if (control == kBrowse) Browse(page, msg::kLocateBrowser, msg::kAnyProgram);
    if (control == kErase && WriteUrlHistory(Key(), {})) page.Enable(kErase, false);
  }
  bool OnLeave(PageControls& page) override {
    if (page.GetNumber(kHistoryCount) <= kMaxHistory) return true;
    if (!page.ShowMessage(messages_.GetString(msg::kAskToResetHistory), messages_.GetString(msg::kUrlHistory),
                          Question::kYesNo))
      return false;
    page.SetNumber(kHistoryCount, kMaxHistory);
    return true;
  }
  // Shortens the list of recent addresses to the new length. This list belongs to the tool, so it isn't
  // shortened if the options apply only to a single source.
  void OnApply(PageControls& page) override {
    PageWithFields::OnApply(page);
    std::vector<std::string> history = ReadUrlHistory(Key());
    if (data_.flags & FLTOPT_RETURNS_STRING || std::ssize(history) <= page.GetNumber(kHistoryCount)) return;
    history.resize(page.GetNumber(kHistoryCount));
    WriteUrlHistory(Key(), history);
  }

 private:
  static constexpr int kMaxHistory = 50;

  uikit::Key Key() const { return data_.tool->tools.GetSubkey(FLTTYPE_FROM).GetSubkey(data_.name); }
};

class AutomationPage final : public PageWithFields {
 public:
  enum Control {
    kEmail = 1020,
    kInterval,
    kInlineImages = 1023,
    kFollow,
    kImageLinks,
    kAnyHost,
    kLevels,
    kBinaryLinks = 1029,
    kNoParents = 1032,
    kNoSiblings,
    kBinaryDir = 10163,
    kBrowse
  };

  explicit AutomationPage(const tagFLTOPTDATA& data) : PageWithFields(data) {
    fields_ = {{kEmail, "Email", messages_.GetString(msg::kSampleEmail)}};
  }
  static std::vector<OptionRow> Rows() {
    return {NumberRow(kInterval, "RequestInterval", kDefaultInterval, 0, 1000),
            CheckRow(kInlineImages, "InlineImages", true),
            CheckRow(kFollow, "FollowLinks"),
            NumberRow(kLevels, "LevelsDeep", 0, 0, 1000).EnableWhenChecked(kFollow),
            CheckRow(kAnyHost, "AnyHost").EnableWhenChecked(kFollow),
            CheckRow(kImageLinks, "ImageLinks", true).EnableWhenChecked(kFollow),
            CheckRow(kNoParents, "XParentURLs").EnableWhenChecked(kFollow),
            CheckRow(kNoSiblings, "XSiblingURLs").EnableWhenChecked(kFollow),
            CheckRow(kBinaryLinks, "BinaryLinks").EnableWhenChecked(kFollow),
            FolderRow(kBinaryDir, kBrowse, "BinaryDir")
                .EnableWhenChecked(kFollow)
                .EnableWhenChecked(kBinaryLinks)};
  }

  void OnCommand(PageControls&, int) override { isChanged_ = true; }
  bool OnLeave(PageControls& page) override {
    if (!std::exchange(isChanged_, false)) return true;
    if (std::string folder = page.GetText(kBinaryDir);
        folder.size() > 1 && (folder.back() == '/' || folder.back() == '\\')) {
      folder.pop_back();
      page.SetText(kBinaryDir, folder);
    }
    if (page.GetNumber(kInterval) < kDefaultInterval &&
        page.ShowMessage(messages_.GetString(msg::kAskToResetInterval), messages_.GetString(msg::kNetiquette),
                         Question::kYesNo))
      page.SetNumber(kInterval, kDefaultInterval);
    // The address is optional, so the field may be empty or still contain the sample address.
    const std::string email = page.GetText(kEmail);
    const size_t at = email.find('@');
    if (IsForWeb() && !email.empty() && (at == 0 || at >= email.size() - 1)) {
      page.ShowMessage(messages_.GetString(msg::kInvalidEmail), messages_.GetString(msg::kEmailAddress),
                       Question::kWarning);
      page.Focus(kEmail);
    }
    return true;
  }

 private:
  // An email address is sent only when pages are imported from the web, not from files on disk.
  bool IsForWeb() const {
    return data_.tool->tools.GetSubkey(FLTTYPE_FROM).GetSubkey(data_.name).Read("URL") == "1";
  }

  bool isChanged_ = false;
};

class HtmlPage final : public PageWithFields {
 public:
  enum Control {
    kUrlNote = 1029,
    kAddTitle,
    kTitleSize,
    kDefFile = 1038,
    kBrowse = 1043,
    kFixedFont,
    kPropFont,
    kChooseFixed,
    kChooseProp
  };

  explicit HtmlPage(const tagFLTOPTDATA& data) : PageWithFields(data) {
    fields_ = {{kDefFile, "DefFile", messages_.GetString(msg::kNoDefinitions)},
               {kFixedFont, "FixedFont", "", kDefaultFixedFont},
               {kPropFont, "PropFont", "", kDefaultPropFont}};
  }
  static std::vector<OptionRow> Rows() {
    constexpr int kHeadingSizes[] = {1020, 1022, 1033, 1035, 1039, 1041};
    std::vector rows{CheckRow(kUrlNote, "UrlNote", true), CheckRow(kAddTitle, "AddTitle", true),
                     NumberRow(kTitleSize, "TitleSize", kDefaultTitleSize, 0, 100)};
    for (size_t i = 0; i < kHeadingLevels.size(); ++i)
      rows.push_back(NumberRow(kHeadingSizes[i], std::string(kHeadingLevels[i]) + "Size",
                               kDefaultHeadingSizes[i], 0, 100));
    return rows;
  }

  void OnCommand(PageControls& page, int control) override {
    if (control == kBrowse) Browse(page, msg::kLocateDefinitions, msg::kDefinitionFiles);
    if (control != kChooseFixed && control != kChooseProp) return;
    const int label = control == kChooseFixed ? kFixedFont : kPropFont;
    if (const auto font = page.ChooseFont({.face = page.GetText(label), .isFixedPitch = label == kFixedFont}))
      page.SetText(label, font->face);
  }
  void OnApply(PageControls& page) override {
    PageWithFields::OnApply(page);
    Write("DocRecord", "0");
  }
};

class ProxiesPage final : public PageWithFields {
 public:
  enum Control {
    kNoLocal = 10007,
    kHttp = 10148,
    kHttpPort,
    kFtp,
    kFtpPort,
    kGopher,
    kGopherPort,
    kBypass = 10161
  };

  explicit ProxiesPage(const tagFLTOPTDATA& data) : PageWithFields(data) {
    fields_ = {{kHttpPort, "HTTPProxyPort"}, {kFtpPort, "FTPProxyPort"}, {kGopherPort, "GopherProxyPort"}};
  }
  static std::vector<OptionRow> Rows() {
    return {TextRow(kHttp, "HTTPProxy"), TextRow(kFtp, "FTPProxy"), TextRow(kGopher, "GopherProxy"),
            TextRow(kBypass, "HTTPProxyBypass"), CheckRow(kNoLocal, "HTTPProxyNoLocal")};
  }

  void OnApply(PageControls& page) override {
    for (const TextField& field : fields_) {
      const int64_t port = ParseLeadingNumber(page.GetText(field.control));
      page.SetText(field.control, port ? std::to_string(port) : "");
    }
    PageWithFields::OnApply(page);
  }
};

template <typename Page>
OptionPage Describe(const tagFLTOPTDATA& data, uint32_t dialog, uint32_t help) {
  return {.dialog = dialog, .help = help, .rows = Page::Rows(), .procedure = std::make_shared<Page>(data)};
}

}  // namespace

std::vector<OptionPage> GetOptionPages(const tagFLTOPTDATA& data) {
  return {Describe<GeneralPage>(data, 139, 3089), Describe<AutomationPage>(data, 473, 3090),
          Describe<HtmlPage>(data, 108, 3091), Describe<ProxiesPage>(data, 485, 3095)};
}

}  // namespace html
