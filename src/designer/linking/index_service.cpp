/*
 * Attaches and deletes indexes of the table that a dialog describes. Without a diagram, a table is
 * found by name and the link context does the work. With one, a table that has a box goes through
 * the link set, so that index numbers in the links are kept in step. A table without a box still
 * goes to the context directly.
 */
#include "designer/linking/index_service.h"

#include <algorithm>

namespace vr {
namespace {

DBTableItemBase* findTable(LinkContext& context, std::string_view name) {
  const LinkContext::Tables tables = context.GetTables();
  const auto found = std::ranges::find(tables, name, &DBTableItemBase::GetName);
  return found == tables.end() ? nullptr : *found;
}

}  // namespace

bool TableLinkSet::CanAttachIndexTo(std::string_view name) {
  DBTableItemBase* table = findTable(context_, name);
  return table && context_.CanAttachIndex(*table);
}

bool TableLinkSet::AttachIndexTo(CWnd* owner, std::string_view name) {
  DBTableItemBase* table = findTable(context_, name);
  return table && context_.AttachIndex(owner, *table);
}

VLinkDiagramIndexService::VLinkDiagramIndexService(LinkSet& links, LinkBox* described)
    : TableLinkSet(links.GetContext()), links_(links) {
  SetBox(described);
}

void VLinkDiagramIndexService::SetBox(LinkBox* box) {
  SetCurrentTable(box ? box->GetTable() : nullptr);
}

// The indexes in use are a snapshot taken here. Links that change later are not seen until this
// runs again, and CanDeleteIndex relies on it. Without a box the list is empty, and the context
// alone decides.
void VLinkDiagramIndexService::SetCurrentTable(DBTableItemBase* table) {
  table_ = table;
  box_ = links_.FindBoxByTable(table);
  indexesInUse_ = box_ ? links_.CollectIndexesUsed(*box_) : std::vector<uint16_t>();
  currentName_ = table ? table->GetName() : "";
}

bool VLinkDiagramIndexService::AttachIndexTo(CWnd* owner, std::string_view name) {
  LinkBox* box = links_.FindBoxByName(name);
  return box ? links_.AddIndex(*box, owner) : TableLinkSet::AttachIndexTo(owner, name);
}

bool VLinkDiagramIndexService::AttachIndex(CWnd* owner) {
  if (!box_) return TableLinkSet::AttachIndex(owner);
  if (!links_.AddIndex(*box_, owner)) return false;
  SetBox(box_);  // The numbers of the indexes in use may have changed.
  return true;
}

bool VLinkDiagramIndexService::CanDeleteIndex(uint16_t index) {
  return table_ && context_.CanDeleteIndex(*table_, index) && !std::ranges::count(indexesInUse_, index);
}

bool VLinkDiagramIndexService::DeleteIndex(uint16_t index) {
  // The context answers an error code, where 0 is success, while the link set below answers true
  // for success.
  if (!box_) return table_ && !context_.DeleteIndex(*table_, index);
  if (!links_.DeleteIndex(*box_, index)) return false;
  // Higher numbers have moved down: with 0 and 3 in use, deleting 1 leaves 0 and 2.
  SetBox(box_);
  return true;
}

}  // namespace vr
