#include "platform/desk/dialogs/dialog_layout.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QBoxLayout>
#include <QButtonGroup>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QStyle>
#include <QTabWidget>
#include <algorithm>
#include <span>

#include "platform/desk/dialogs/list_and_tree_widgets.h"
#include "platform/desk/dialogs/standard_controls.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

using Nodes = std::span<const FormNode>;

bool IsOneOf(const FormNode& node, std::initializer_list<std::string_view> kinds) {
  return std::ranges::find(kinds, node.kind) != kinds.end();
}

bool IsContainer(const FormNode& node) {
  return IsOneOf(node, {"row", "column", "grid", "form", "group", "panel", "buttons", "tabs", "tab"});
}

// Reports whether the control or container expands to fill the remaining width of its row.
bool IsWide(const FormNode& node) {
  if (node.HasOption("fixed")) return false;
  if (node.HasOption("wide") || node.HasOption("grow") || node.HasOption("wrap")) return true;
  if (node.kind == "custom") return !node.HasOption("field");
  if (node.kind == "text")
    return node.HasOption("width") || node.HasOption("sunken") || node.HasOption("center") ||
           node.HasOption("right");
  if (IsOneOf(node, {"row", "column", "grid", "form", "panel"}))
    return std::ranges::any_of(node.children, IsWide);
  return IsOneOf(node, {"edit", "password", "path", "memo", "hotkey", "list", "choice", "combo", "columns",
                        "tree", "slider", "progress", "line", "group", "tabs", "buttons"});
}

// Reports whether the control or container can use additional height.
bool IsTall(const FormNode& node) {
  if (IsContainer(node)) return std::ranges::any_of(node.children, IsTall);
  if (node.kind == "custom") return !node.HasOption("field") && node.GetOptionNumber("height") != 1;
  return node.HasOption("grow") || IsOneOf(node, {"memo", "list", "columns", "tree"});
}

// Determines which nodes share the remaining space in a row or column. These are the nodes that have the
// option "grow" or contain such a node. If there are none, `canExpand` decides for each node. A "stretch"
// node always receives a share.
std::vector<bool> FindExpandingNodes(Nodes nodes, bool (*canExpand)(const FormNode&)) {
  const bool anyGrows = std::ranges::any_of(nodes, HasExpandingContent);
  std::vector<bool> expanding;
  for (const FormNode& node : nodes)
    expanding.push_back(node.kind == "stretch" || (anyGrows ? HasExpandingContent(node) : canExpand(node)));
  return expanding;
}

// The names of properties that contain a minimum height in pixels. `FitHeight` can reduce the height of
// previews ("samples") and lists, but not below this minimum.
constexpr char kMinSampleHeight[] = "least_of_sample", kMinListHeight[] = "least_of_list";

// Returns the default size of a control in characters and lines. If a value is 0, the widget determines its
// size itself.
QSize GetDefaultSize(const FormNode& node) {
  if (IsOneOf(node, {"edit", "password", "hotkey", "combo", "slider", "progress"})) return {20, 0};
  if (IsOneOf(node, {"list", "tree", "columns"})) return {24, 8};
  if (node.kind == "path") return {32, 0};
  if (node.kind == "memo") return {36, 4};
  if (node.kind == "choice") return {node.children.empty() ? 18 : 0, 0};
  if (node.kind == "busy") return {6, 0};
  if (node.kind == "number") return {5, 0};
  if (node.kind == "custom") return node.HasOption("field") ? QSize(9, 0) : QSize(20, 4);
  return {node.HasOption("wrap") ? 44 : 0, 0};
}

void SetMinimumSize(const FormNode& node, QWidget* widget) {
  constexpr int kFieldMargins = 10, kArrows = 20;
  const QFontMetrics metrics = widget->fontMetrics();
  const QSize usual = GetDefaultSize(node);
  const bool hasArrows = qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget);
  if (const int characters = node.GetOptionNumber("width", usual.width())) {
    int width = characters * metrics.horizontalAdvance('0') + kFieldMargins + (hasArrows ? kArrows : 0);
    // A control is never narrower than its text in the resource, so that no text is cut off.
    if (auto* label = qobject_cast<QLabel*>(widget); label && !label->wordWrap())
      width = std::max(width, label->QLabel::sizeHint().width());
    if (hasArrows || qobject_cast<QAbstractButton*>(widget) || IsContainer(node))
      width = std::max(width, widget->sizeHint().width());
    widget->setMinimumWidth(std::max(width, widget->minimumWidth()));
  }
  if (const int lines = node.GetOptionNumber("height", usual.height())) {
    const bool hasItems = IsOneOf(node, {"list", "tree", "columns"});
    const int line = metrics.lineSpacing() + (hasItems ? kItemMargins : 0);
    widget->setMinimumHeight((lines + (node.kind == "columns")) * line +
                             (qobject_cast<QLabel*>(widget) ? 0 : kFieldMargins));
    constexpr int kMinLines = 3;
    if (node.HasOption("nofocus"))
      widget->setProperty(kMinSampleHeight, line);
    else if (hasItems || (node.kind == "custom" && !node.HasOption("field")))
      widget->setProperty(kMinListHeight, std::min(kMinLines * line, widget->minimumHeight()));
  }
}

// The result of building a node: either a widget, or a layout that contains several widgets.
struct Piece {
  QWidget* widget = nullptr;
  QLayout* layout = nullptr;
};

// Builds the controls inside one parent widget. All radio buttons in this widget belong to the same group,
// unless the option "newgroup" starts a new group.
class Builder {
 public:
  struct Shared {
    void* module;
    QLabel* pendingLabel = nullptr;
    bool failed = false;
  };

  Builder(QWidget* parent, Shared* shared) : parent_(parent), shared_(shared) {}

  void Fill(const FormNode& node) {
    auto* layout = new QVBoxLayout(parent_);
    if (node.kind == "panel") layout->setContentsMargins({});
    FillColumn(layout, node.children);
  }

 private:
  int Gap() const { return parent_->fontMetrics().height() / 2; }

  void FillColumn(QBoxLayout* layout, Nodes nodes) {
    const std::vector<bool> expanding = FindExpandingNodes(nodes, IsTall);
    bool taken = std::ranges::count(expanding, true) > 0;
    for (size_t i = 0; i < nodes.size(); ++i) {
      const FormNode& node = nodes[i];
      if (node.kind == "buttons") {
        if (!std::exchange(taken, true)) layout->addStretch(1);
        if (i > 0) layout->addSpacing(Gap() / 2);
      }
      // Buttons in a column are stretched to the same width. Other small controls keep their own width.
      const bool keepsLeft = !IsWide(node) && !IsContainer(node) && !IsOneOf(node, {"button", "default"});
      Add(layout, node, expanding[i], keepsLeft ? Qt::AlignLeft : Qt::Alignment());
    }
    if (!taken) layout->addStretch(1);
  }

  void FillRow(QBoxLayout* layout, Nodes nodes) {
    const std::vector<bool> expanding = FindExpandingNodes(nodes, IsWide);
    const bool isHigh =
        std::ranges::any_of(nodes, [](const FormNode& node) { return IsTall(node) || IsContainer(node); });
    for (size_t i = 0; i < nodes.size(); ++i) {
      const bool keepsTop = isHigh && !IsTall(nodes[i]) && !IsContainer(nodes[i]);
      Add(layout, nodes[i], expanding[i], keepsTop ? Qt::AlignTop : Qt::Alignment());
    }
    if (std::ranges::count(expanding, true) == 0) layout->addStretch(1);
  }

  void Add(QBoxLayout* layout, const FormNode& node, bool takesRoom, Qt::Alignment alignment) {
    if (node.kind == "stretch") return layout->addStretch(1);
    if (node.kind == "space") return layout->addSpacing(Gap());
    const Piece piece = Build(node);
    if (piece.widget) layout->addWidget(piece.widget, takesRoom, alignment);
    if (piece.layout) layout->addLayout(piece.layout, takesRoom);
  }

  QLayout* Row(Nodes nodes) {
    auto* layout = new QHBoxLayout;
    FillRow(layout, nodes);
    return layout;
  }

  QLayout* Buttons(const FormNode& node) {
    auto* layout = new QHBoxLayout;
    if (std::ranges::none_of(node.children, [](const FormNode& child) { return child.kind == "stretch"; }))
      layout->addStretch(1);
    for (const FormNode& child : node.children) Add(layout, child, false, {});
    return layout;
  }

  void AddCell(QGridLayout* grid, const FormNode& node, int row, int column, int span, bool rowIsHigh) {
    if (node.kind == "space" || node.kind == "stretch") return;
    const Piece piece = Build(node);
    Qt::Alignment alignment;
    if (!IsWide(node) && !IsOneOf(node, {"button", "default", "panel"})) alignment |= Qt::AlignLeft;
    if (rowIsHigh && !IsTall(node) && !IsContainer(node)) alignment |= Qt::AlignTop;
    if (piece.widget) grid->addWidget(piece.widget, row, column, 1, span, alignment);
    if (piece.layout) grid->addLayout(piece.layout, row, column, 1, span);
  }

  QLayout* Grid(const FormNode& node) {
    auto* grid = new QGridLayout;
    const std::vector<bool> expandingRows = FindExpandingNodes(node.children, IsTall);
    const bool anyGrows = HasExpandingContent(node);
    bool anyWide = false;
    for (int row = 0; row < std::ssize(node.children); ++row) {
      int column = 0;
      for (const FormNode& cell : node.children[row].children) {
        const int span = cell.GetOptionNumber("span", 1);
        AddCell(grid, cell, row, column, span, IsTall(node.children[row]));
        column += span;
        if (cell.kind == "stretch" || (anyGrows ? HasExpandingContent(cell) : IsWide(cell) && span == 1)) {
          grid->setColumnStretch(column - 1, 1);
          anyWide = true;
        }
      }
      grid->setRowStretch(row, expandingRows[row]);
    }
    if (!anyWide) grid->setColumnStretch(grid->columnCount(), 1);
    if (!IsTall(node)) grid->setRowStretch(grid->rowCount(), 1);
    return grid;
  }

  // A form is a grid with two columns. Its rows are not marked in the resource. Instead, certain controls
  // start a new row.
  QLayout* Form(const FormNode& node) {
    FormNode grid{"grid"};
    bool isAfterLabel = false;
    for (const FormNode& child : node.children) {
      const bool begins = IsContainer(child) || IsOneOf(child, {"label", "check", "radio", "space", "line"});
      if (grid.children.empty() || (begins && !isAfterLabel)) {
        grid.children.push_back({"row", FormNode::kNoId, "", {}, {child}});
        grid.children.back().children[0].options["span"] = "2";
      } else {
        std::vector<FormNode>& cells = grid.children.back().children;
        if (cells.size() == 1) cells.push_back({"row"});
        cells[0].options.erase("span");
        cells[1].children.push_back(child);
      }
      isAfterLabel = child.kind == "label";
    }
    auto* layout = static_cast<QGridLayout*>(Grid(grid));
    for (int column = 0; column < layout->columnCount(); ++column)
      layout->setColumnStretch(column, column == 1);
    return layout;
  }

  QWidget* Box(const FormNode& node, QWidget* box) {
    box->setProperty(kContainerProperty, true);
    if (node.id != FormNode::kNoId) Wnd_SetId(Wnd_FromWidget(box), node.id);
    if (node.kind != "tabs") Builder(box, shared_).Fill(node);
    return box;
  }

  QWidget* Tabs(const FormNode& node) {
    auto* tabs = new QTabWidget(parent_);
    tabs->setUsesScrollButtons(false);
    for (const FormNode& tab : node.children) {
      auto* page = new QWidget;
      tabs->addTab(page, ToQt(tab.text));
      Box(tab, page);
    }
    QObject::connect(tabs, &QTabWidget::currentChanged, tabs,
                     [tabs] { Dlg_NotifyDialog(tabs, kSelectionChanged); });
    return Box(node, tabs);
  }

  QWidget* Control(const FormNode& node) {
    QWidget* control = MakeControl(node, parent_, shared_->module);
    if (!control) {
      shared_->failed = true;
      return nullptr;
    }
    if (node.kind == "radio") {
      if (!radios_ || node.HasOption("newgroup")) radios_ = new QButtonGroup(parent_);
      radios_->addButton(static_cast<QAbstractButton*>(control));
    }
    if (node.kind == "label") {
      shared_->pendingLabel = static_cast<QLabel*>(control);
      shared_->pendingLabel->setBuddy(control);  // otherwise, Qt would display the "&" in the label
    } else if (shared_->pendingLabel) {
      Wnd_LinkLabel(std::exchange(shared_->pendingLabel, nullptr), control);
    }
    return control;
  }

  Piece BuildPlain(const FormNode& node) {
    if (node.kind == "row") return {.layout = Row(node.children)};
    if (node.kind == "buttons") return {.layout = Buttons(node)};
    if (node.kind == "grid") return {.layout = Grid(node)};
    if (node.kind == "form") return {.layout = Form(node)};
    if (node.kind == "column") {
      auto* layout = new QVBoxLayout;
      FillColumn(layout, node.children);
      return {.layout = layout};
    }
    if (node.kind == "group") return {Box(node, new QGroupBox(ToQt(node.text), parent_))};
    if (node.kind == "panel") return {Box(node, new QWidget(parent_))};
    return {node.kind == "tabs" ? Tabs(node) : Control(node)};
  }

  Piece Build(const FormNode& node) {
    const Piece piece = BuildPlain(node);
    if (QWidget* widget = piece.widget) {
      SetMinimumSize(node, widget);
      if (node.HasOption("disabled")) Dlg_Enable(Wnd_FromWidget(widget), kSelf, false);
      if (node.HasOption("hidden")) Dlg_Show(Wnd_FromWidget(widget), kSelf, false);
      if (node.HasOption("tip")) widget->setToolTip(EscapeTipText(ToQt(node.Text("tip"))));
      if (node.HasOption("name")) widget->setAccessibleName(ToQt(node.Text("name")));
    }
    return node.HasOption("indent") ? Indented(node, piece) : piece;
  }

  // Indents a control, so that it is aligned with the text of a check box above it.
  Piece Indented(const FormNode& node, Piece piece) const {
    const QStyle* style = parent_->style();
    auto* layout = new QHBoxLayout;
    layout->setContentsMargins(
        style->pixelMetric(QStyle::PM_IndicatorWidth) + style->pixelMetric(QStyle::PM_CheckBoxLabelSpacing),
        0, 0, 0);
    if (piece.widget) layout->addWidget(piece.widget, 1, IsWide(node) ? Qt::Alignment() : Qt::AlignLeft);
    if (piece.layout) layout->addLayout(piece.layout);
    return {.layout = layout};
  }

  QWidget* parent_;
  Shared* shared_;
  QButtonGroup* radios_ = nullptr;
};

}  // namespace

bool HasExpandingContent(const FormNode& node) {
  return node.HasOption("grow") || std::ranges::any_of(node.children, HasExpandingContent);
}

void FitHeight(QWidget* dialog, int maxHeight) {
  for (const char* least : {kMinSampleHeight, kMinListHeight}) {
    const int excess = dialog->sizeHint().height() - maxHeight;
    if (excess <= 0) return;
    for (QWidget* widget : dialog->findChildren<QWidget*>()) {
      if (!widget->property(least).isValid()) continue;
      widget->setMinimumHeight(std::max(widget->minimumHeight() - excess, widget->property(least).toInt()));
      // On hidden pages, Qt doesn't update the layout when the height changes, so this must be done here.
      for (QWidget* within = widget; within != dialog; within = within->parentWidget()) {
        within->updateGeometry();
        QLayout* layout = within->parentWidget()->layout();
        if (layout) layout->invalidate(), layout->activate();
      }
    }
  }
}

bool BuildForm(const FormNode& form, QWidget* parent, void* module) {
  Builder::Shared shared{module};
  Builder(parent, &shared).Fill(form);
  return !shared.failed;
}

}  // namespace desk
