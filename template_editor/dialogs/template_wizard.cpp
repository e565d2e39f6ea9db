/*
 * Asks on four wizard pages what a new template should contain, and returns the answers. Questions
 * creates the input widgets, keeps pointers to them, and reads them after the wizard has finished.
 * Its map of check boxes is filled while the pages are made, so MakePages must run before
 * GetChoices.
 */
#include "template_editor/dialogs/template_wizard.h"

#include <map>

#include "app_framework/multi_page_dialogs.h"
#include "template_editor/dialogs/help_topics.h"
#include "template_editor/dialogs/text_input_widgets.h"
#include "template_editor/resources/texts.enu.h"

namespace template_editor {
namespace {

using namespace app_framework;

constexpr uint32_t kBanner = 144;
enum : int { kCaptionPage = 183, kControlsPage, kMoreControlsPage, kQueryPage };
// The IDs only need to be unique within a page. For example, 1072 is the help string on one page
// and the title of the word list on another.
enum : int { kCaption = 1014, kHelpString = 1072, kQuery = 1073, kSelectAll = 1077 };

// Describes a check box that offers a control. The kind is the key in `boxes_`, so it must not
// occur twice in the two arrays below.
struct Offer {
  Kind kind;
  int number;
  uint32_t text;
};
constexpr Offer kControls[] = {
    {Kind::kResultsText, 1070, msg::kResultsText},      {Kind::kResultsMap, 1071, msg::kResultsMap},
    {Kind::kListTitle, 1072, msg::kWordListText},       {Kind::kList, 1073, msg::kWordList},
    {Kind::kPrevious, 1074, msg::kPreviousQueryButton}, {Kind::kNext, 1075, msg::kNextQueryButton}};
constexpr Offer kMoreControls[] = {{Kind::kCheckedBranches, 1083, msg::kCheckedBranches},
                                   {Kind::kAnimation, 1082, msg::kQueryAnimation},
                                   {Kind::kApply, 1075, msg::kApplyToAllButton},
                                   {Kind::kHelp, 1076, msg::kHelpButton}};

Page* MakePage(int number, uint32_t question, std::vector<Cell> cells) {
  constexpr int kBelowQuestion = 8;
  auto* page = new Page(number, msg::kWizard, number == kQueryPage ? kQueryTopic : kWizardTopic);
  // The question becomes the first cell, so the spacing at index 1 lies between it and the rest.
  cells.insert(cells.begin(), Heading(question));
  QBoxLayout* column = Column(cells);
  column->insertSpacing(1, kBelowQuestion);
  column->addStretch(1);
  page->setLayout(column);
  return page;
}

class Questions {
 public:
  std::vector<Page*> MakePages() {
    // Boxes must be called first, because it creates the entry for Kind::kHelp that `boxes_.at`
    // looks up below.
    QLayout* controls = Boxes(kControls);
    QLayout* more = Boxes(kMoreControls);
    QLabel* helpLabel = Label(0, msg::kHelpStringLabel);
    for (QWidget* widget : std::initializer_list<QWidget*>{helpLabel, help_.GetWidget()}) {
      widget->setEnabled(false);
      QObject::connect(boxes_.at(Kind::kHelp), &QCheckBox::toggled, widget, &QWidget::setEnabled);
    }
    return {
        MakePage(kCaptionPage, msg::kWhichCaption, {Label(0, msg::kCaptionTextLabel), caption_.GetWidget()}),
        MakePage(kControlsPage, msg::kWhichControls, {controls, SelectAllButton(kControls)}),
        MakePage(kMoreControlsPage, msg::kWhichMoreControls,
                 {more, Form({{helpLabel, help_.GetWidget()}}), SelectAllButton(kMoreControls)}),
        MakePage(kQueryPage, msg::kWhichQuery,
                 {Label(0, msg::kQueryStringLabel), query_, Paragraph(0, msg::kWhatVariablesMean)})};
  }

  // The help string is returned even if the Help box isn't checked, so `controls` decides whether
  // there is a Help button.
  WizardChoices GetChoices() const {
    WizardChoices choices{caption_.GetText(), query_->GetText(), help_.GetText()};
    for (const auto& [kind, box] : boxes_) {
      if (box->isChecked()) choices.controls.insert(kind);
    }
    return choices;
  }

 private:
  QLayout* Boxes(std::span<const Offer> offers) {
    std::vector<Cell> cells;
    for (const Offer& offer : offers) cells.push_back(boxes_[offer.kind] = Check(offer.number, offer.text));
    return Column(cells);
  }

  QLayout* SelectAllButton(std::span<const Offer> offers) {
    // The handler keeps `this` and a span, so both the object and the array must outlive the
    // button. Checking the Help box here also enables the help string, through its toggled signal.
    QPushButton* button = Button(kSelectAll, msg::kSelectAll, [this, offers] {
      for (const Offer& offer : offers) boxes_.at(offer.kind)->setChecked(true);
    });
    // The Enter key must still go to the next page after the user has clicked this button.
    button->setAutoDefault(false);
    return Row({button, kStretch});
  }

  CaptionField caption_{kCaption, MakeNewTemplate().header.caption}, help_{kHelpString, ""};
  QueryField* query_ = new QueryField(kQuery, "#E1");
  std::map<Kind, QCheckBox*> boxes_;
};

}  // namespace

std::optional<WizardChoices> RunTemplateWizard(QWidget* parent) {
  // Declared before the wizard and therefore destroyed after it, because the handlers of the
  // buttons refer to this object.
  Questions questions;
  Wizard wizard(parent, kWizardDialog, kBanner, questions.MakePages());
  if (wizard.Run() != kOk) return {};
  return questions.GetChoices();
}

}  // namespace template_editor
