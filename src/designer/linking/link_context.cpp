/*
 * Gives the link diagram the tables, links and indexes of an opened report. Links exist twice, as
 * stored records and as working forms, matched by their position. Replacing links and deleting an
 * index both take the stored list out and build it anew in order, keeping records that need no
 * check and sending the others through Apply.
 */
#include "designer/linking/link_context.h"

#include <algorithm>
#include <utility>

#include "database/access/tables/index_files.h"
#include "framework/app/message.h"

namespace vr {
namespace {

using LinkedFields = std::vector<std::pair<DBFieldItemBase*, DBFieldItemBase*>>;

// A table may have lost a field or an index since the link was made.
bool hasAllFields(const DBTableLink& link) {
  return !link.fromFields.empty() && link.fromFields.size() == link.toFields.size() &&
         !std::ranges::count(link.fromFields, nullptr) && !std::ranges::count(link.toFields, nullptr);
}

// Sorted, so that the order in which fields were paired makes no difference: A-X, B-Y equals B-Y,
// A-X.
LinkedFields linkedFieldsOf(const DBTableLink& link) {
  LinkedFields pairs;
  for (size_t i = 0; i < link.fromFields.size(); ++i)
    pairs.emplace_back(link.fromFields[i], link.toFields[i]);
  std::ranges::sort(pairs);
  return pairs;
}

// The index number is compared only where the to-table is not a server table.
bool isSameLink(const DBTableLink& a, const DBTableLink& b) {
  return a.fromTable == b.fromTable && a.toTable == b.toTable && a.joinType == b.joinType &&
         a.lookupType == b.lookupType && a.partialMatch == b.partialMatch &&
         (a.toTable->IsServerTable() || a.indexNumber == b.indexNumber) &&
         linkedFieldsOf(a) == linkedFieldsOf(b);
}

// The links in their working form, in the order in which they are stored: number i of both is the same link.
LinkContext::Links formsOfLinks(DBOpenedDatabase& database) {
  LinkContext::Links links;
  QMThrowError(DBDefBuildTableLinks(database, links));
  return links;
}

bool isServedBy(const DBLinkRecord& link, uint16_t index) {
  return (link.hasIndex && link.index == index) || std::ranges::count(link.indexes, index);
}

// After index 2 is deleted, 4 becomes 3 and 1 stays.
void followDeletedIndex(DBLinkRecord& link, uint16_t deleted) {
  if (link.index > deleted) --link.index;
  for (uint16_t& index : link.indexes)
    if (index > deleted) --index;
}

}  // namespace

LinkContext::Tables ReportLinkContext::GetTables() {
  Tables tables;
  DBConnectionRecord& connection = database_.Connection();
  for (const auto& table : connection.Tables()) tables.push_back(&connection.ItemOf(*table));
  return tables;
}

std::unique_ptr<DBTableLink> ReportLinkContext::NewLink() {
  return std::make_unique<DBTableLink>(database_);
}

// ---- Links

LinkContext::Links ReportLinkContext::GetLinks() {
  Links links = formsOfLinks(database_);
  std::erase_if(links, [](const auto& link) { return !hasAllFields(*link); });
  return links;
}

ErrorCode ReportLinkContext::ReplaceLinks(const Links& wanted) {
  DBLinkList& stored = database_.Connection().links;
  // Built before the list is emptied. The positions must match those in the former list, and an
  // error thrown here leaves the report as it was.
  const Links forms = formsOfLinks(database_);
  // Incomplete links go back first, since GetLinks hides them and the caller cannot hand them in.
  // The wanted links follow in the caller's order.
  const DBLinkList former = std::exchange(stored, {});
  for (size_t i = 0; i < former.size(); ++i)
    if (!hasAllFields(*forms[i])) stored.push_back(former[i]);

  for (const auto& link : wanted) {
    const auto same = std::ranges::find_if(forms, [&](const auto& form) { return isSameLink(*form, *link); });
    if (same != forms.end()) {
      // The old record is reused as it is, which spares an unchanged link the check in Apply.
      stored.push_back(former[size_t(same - forms.begin())]);
    } else if (!link->Apply()) {
      // Puts the whole list back, including links already replaced in earlier rounds.
      stored = former;
      return QMSetError(error::fieldsNotLinked, 0, link->toTable->GetName());
    }
  }
  return 0;
}

// ---- Indexes

bool ReportLinkContext::CanAttachIndex(DBTableItemBase& table) {
  bool lacks = false;
  // An error from the query counts as a no.
  return !table.IsServerTable() && !DBTableLacksIndexInfo(database_, table.GetName(), lacks) && lacks;
}

bool ReportLinkContext::AttachIndex(CWnd* owner, DBTableItemBase& table) {
  // A cancelled dialog is not reported, but it still answers false.
  const ErrorCode e = DBAttachIndexWithMessage(owner, database_, table.GetName());
  QMReportUnlessCancelled(e, owner);
  return !e;
}

bool ReportLinkContext::CanDeleteIndex(DBTableItemBase& table, uint16_t index) {
  return table.GetTableRecord() && DBTableIsGeneratedIndex(*table.GetTableRecord(), index);
}

ErrorCode ReportLinkContext::DeleteIndex(DBTableItemBase& table, uint16_t index) {
  DBTableRecord* record = table.GetTableRecord();
  if (!record) return QMSetError(error::notSupported);
  // The forms are made while the index still exists, so that their numbers agree with the stored
  // links.
  const Links forms = formsOfLinks(database_);
  // A failure leaves here before any link is touched.
  if (auto e = DBTableRemoveIndex(*record, index)) return e;

  DBLinkList& stored = database_.Connection().links;
  DBLinkList former = std::exchange(stored, {});
  for (size_t i = 0; i < former.size(); ++i) {
    const bool isServed = former[i].to == record && isServedBy(former[i], index);
    if (!isServed) {
      // Only links to this table count its indexes, so links to other tables keep their numbers.
      if (former[i].to == record) followDeletedIndex(former[i], index);
      stored.push_back(std::move(former[i]));
      continue;
    }
    // Without a number, Apply is free to choose. The link is handled in its turn, not at the end,
    // so that the order of the list is kept.
    forms[i]->indexNumber.reset();
    static_cast<void>(forms[i]->Apply());  // It finds another index, or goes.
  }
  return 0;
}

std::unique_ptr<ForeignKeyLookup> ReportLinkContext::NewForeignKeyLookup(ForeignKeyLookup::LogOn logOn) {
  return std::make_unique<ForeignKeyLookup>(database_.Connection(), logOn);
}

}  // namespace vr
