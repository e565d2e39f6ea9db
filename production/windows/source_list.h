// The sources of a project, a row for each.
#pragma once

#include <QTreeView>

#include "production/document/atelier_doc.h"

namespace production {

class CSourceList : public QTreeView {
 public:
  enum Column { kName, kPath, kSize, kType, kModified, kColumns };

  explicit CSourceList(CAtelierDoc& document);
  ~CSourceList() override;

  // After the project's list or the preferences have changed.
  void ResetList(const Rows& selected);
  Rows GetSelection() const;
  // Ascending, and descending when it is asked for the same column again. It reorders the project.
  void Sort(int column);

  // Lays the choice of filters over a row's type; when it is there already, drops it down.
  void DisplayTypeCombo(int row);
  // Takes what has been chosen there, and removes it.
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
  int sortedBy_ = kColumns;
  bool isDescending_ = false;
};

}  // namespace production
