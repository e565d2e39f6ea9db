// The list of a project's sources, with one row for each source
#pragma once

#include <QTreeView>
#include <array>

#include "infobase_builder/document/atelier_doc.h"

namespace infobase_builder {

class CSourceList : public QTreeView {
 public:
  enum Column { kName, kPath, kSize, kType, kModified, kColumns };

  explicit CSourceList(CAtelierDoc& document);
  ~CSourceList() override;

  // Updates the list. Call this after the project's sources or the preferences have changed.
  void ResetList(const Rows& selected);
  Rows GetSelection() const;
  // Sorts the sources of the project by this column. The second call for the same column reverses the order,
  // and the third one restores the original order.
  void Sort(int column);
  // Call this after sources were added or moved, because the list is no longer sorted then.
  void EndSorting();

  // Shows a combo box with the filters in the "Type" column of this row. If the combo box is already there,
  // opens its list.
  void DisplayTypeCombo(int row);
  // Applies the selected filter and removes the combo box.
  void ClearTypeCombo();

 protected:
  void paintEvent(QPaintEvent* event) override;
  void keyboardSearch(const QString& typed) override;
  void mousePressEvent(QMouseEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;

 private:
  class Model;
  class TypeDelegate;

  void InitColumns();
  void SaveColumnSizes();

  CAtelierDoc& document_;
  Model* model_;
  std::array<int, kColumns> initialWidths_{};
  int sortedBy_ = kColumns;
  bool isDescending_ = false;
};

}  // namespace infobase_builder
