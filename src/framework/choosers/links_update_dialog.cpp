/*
 * Runs the update of one link, keeps its outcome as a status and as a mark on the item, and shows
 * a general message where the item does not report the failure itself.
 */
#include "framework/choosers/links_update_dialog.h"

#include "framework/app/message.h"
#include "framework/document/ole_item.h"
#include "platform/window/message_box.h"

namespace vr {

HRESULT LinksUpdateDialog::UpdateLink(COleClientItem& link) {
  constexpr uint32_t kLinkNotUpdated = 61853;  // "The link to %1s could not be updated."
  auto* item = dynamic_cast<QMOleItem*>(&link);
  if (!item) return COleUpdateDialog::UpdateLink(link);
  const HRESULT status = item->StatusOf([item] { item->UpdateLink(); });
  // Set on success too, so that a link which works again loses its mark.
  item->linkUnavailable = failed(status);
  if (failed(status) && !item->ReportError(status)) {
    applicationMessageBox(QMFormatMessage(kLinkNotUpdated, item->GetLinkSourceName()).value_or(""),
                          MB_ICONEXCLAMATION, *this ? this : nullptr);
  }
  return status;
}

}  // namespace vr
