// What own windows and fields of one line share in what they tell screen readers of their text.
#pragma once

#include <QAccessible>
#include <vector>

namespace desk {

// It finds words and sentences itself: the toolkit's search never ends where a text begins with neither.
class AccessibleText : public QAccessibleTextInterface {
 public:
  using Unit = QAccessible::TextBoundaryType;

  QString textBeforeOffset(int offset, Unit unit, int* start, int* end) const override;
  QString textAtOffset(int offset, Unit unit, int* start, int* end) const override;
  QString textAfterOffset(int offset, Unit unit, int* start, int* end) const override;

 protected:
  // Where the text's units begin, and what lies between them. Empty when the toolkit is to find them.
  virtual std::vector<int32_t> FindUnitStarts(Unit unit) const;

 private:
  // The one that holds the offset, or the one so many further on.
  QString GetUnitNear(int offset, int distance, const std::vector<int32_t>& unitStarts, int* start,
                      int* end) const;
};

// A line edit, or a field for numbers around one; null for anything else.
QAccessibleInterface* MakeAccessibleField(QObject* object);

}  // namespace desk
