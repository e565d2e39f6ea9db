// Gives screen readers access to text. Custom windows and single-line text fields share these functions.
#pragma once

#include <QAccessible>
#include <vector>

namespace desk {

// Finds words and sentences for screen readers. Qt's own search gets into an infinite loop if the text
// doesn't start with a word or a sentence.
class AccessibleText : public QAccessibleTextInterface {
 public:
  using Unit = QAccessible::TextBoundaryType;

  QString textBeforeOffset(int offset, Unit unit, int* start, int* end) const override;
  QString textAtOffset(int offset, Unit unit, int* start, int* end) const override;
  QString textAfterOffset(int offset, Unit unit, int* start, int* end) const override;

 protected:
  // Returns the positions in the text at which words, sentences or lines start. Anything between two words
  // belongs to the word before it. Returns an empty list if Qt should search for this kind of unit.
  virtual std::vector<int32_t> FindUnitStarts(Unit unit) const;

 private:
  // Returns the unit (such as a word) that contains `offset`, or the one that is `distance` units after it.
  // Negative distances are units before it.
  QString GetUnitNear(int offset, int distance, const std::vector<int32_t>& unitStarts, int* start,
                      int* end) const;
};

// Returns an object that describes a single-line text field or number field to screen readers. Returns null
// for any other object.
QAccessibleInterface* MakeAccessibleField(QObject* object);

}  // namespace desk
