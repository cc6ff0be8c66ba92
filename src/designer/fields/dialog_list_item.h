// The base of what the designer's lists, trees and combo boxes hold, one object a row.
#pragma once
#include "framework/base/object.h"

namespace vr {

class VDialogListItem : public QMSortableObject {
 public:
  // A row without a text can never be selected.
  explicit VDialogListItem(std::string text, bool selectable = true)
      : text_(std::move(text)), selectable_(selectable && !text_.empty()) {}

  const std::string& GetText() const { return text_; }
  bool IsSelectable() const { return selectable_; }

  // Items are compared by their texts, as the user's language orders them.
  bool IsEqual(const QMObject*) const override;
  bool IsLessThan(const QMSortableObject*) const override;

 private:
  std::string text_;
  bool selectable_;
};

// A function or an operator of the formula editor's trees, with the text that it puts into the formula.
class VFormulaExampleListItem : public VDialogListItem {
 public:
  VFormulaExampleListItem(std::string text, bool selectable, std::string insertion)
      : VDialogListItem(std::move(text), selectable), insertion_(std::move(insertion)) {}

  const std::string& GetInsertionText() const { return insertion_; }

 private:
  std::string insertion_;
};

}  // namespace vr
