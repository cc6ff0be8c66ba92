/*
 * Compares rows by their texts through QMStrCmp; null or an object of another type counts as
 * neither equal nor greater.
 */
#include "designer/fields/dialog_list_item.h"

#include "framework/base/text.h"

namespace vr {

bool VDialogListItem::IsEqual(const QMObject* other) const {
  const auto* item = dynamic_cast<const VDialogListItem*>(other);
  return item == this || (item && QMStrCmp(text_, item->text_) == 0);
}

bool VDialogListItem::IsLessThan(const QMSortableObject* other) const {
  const auto* item = dynamic_cast<const VDialogListItem*>(other);
  return item && QMStrCmp(text_, item->text_) < 0;
}

}  // namespace vr
