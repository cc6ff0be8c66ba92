/*
 * Packs the longer calls of the tree control into messages to its window and unpacks the answers,
 * which are written into structures on the stack here.
 */
#include "platform/window/tree.h"

namespace vr {

HTREEITEM CTreeCtrl::InsertItem(std::string_view text, HTREEITEM parent, HTREEITEM after) {
  // The mask names the fields that count; the others keep their defaults.
  return InsertItem({parent, after, {.mask = TVIF_TEXT, .text = std::string(text)}});
}
HTREEITEM CTreeCtrl::InsertItem(std::string_view text, int image, int selectedImage, HTREEITEM parent,
                                HTREEITEM after) {
  return InsertItem({parent,
                     after,
                     {.mask = TVIF_TEXT | TVIF_IMAGE | TVIF_SELECTEDIMAGE,
                      .text = std::string(text),
                      .image = image,
                      .selectedImage = selectedImage}});
}
HTREEITEM CTreeCtrl::HitTest(Point at, uint32_t* flags) const {
  TVHITTESTINFO h{at};
  ask(TVM_HITTEST, 0, intptr_t(&h));
  if (flags) *flags = h.flags;
  // Still 0 if the message filled in no item.
  return h.item;
}
bool CTreeCtrl::GetItemRect(HTREEITEM i, Rect& r, bool textOnly) const {
  r.left = int32_t(i);  // The message takes the item in the rectangle that it fills in.
  return ask(TVM_GETITEMRECT, textOnly, intptr_t(&r));
}
CImageList CTreeCtrl::GetImageList(uint32_t kind) const {
  // Stays as constructed if the message does not fill it in.
  CImageList l;
  ask(TVM_GETIMAGELIST, kind, intptr_t(&l));
  return l;
}

}  // namespace vr
