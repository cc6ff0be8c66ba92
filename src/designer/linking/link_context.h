// What tables are linked in: those of a report. The link diagram reaches them only through this.
#pragma once
#include <memory>
#include <vector>

#include "database/definition/link.h"
#include "designer/linking/foreign_keys.h"

namespace vr {

class CWnd;

class LinkContext {
 public:
  using Tables = std::vector<DBTableItemBase*>;
  using Links = std::vector<std::unique_ptr<DBTableLink>>;

  virtual ~LinkContext() = default;

  virtual Tables GetTables() = 0;  // in their order

  // An empty link, to be filled and checked.
  virtual std::unique_ptr<DBTableLink> NewLink() = 0;
  // The links whose fields are all there. The others are never given out, and stay whatever is written.
  virtual Links GetLinks() = 0;
  // Puts these links in place of those that GetLinks gives. A link that has not changed is not checked again.
  // If a link cannot be made, the answer is error::fieldsNotLinked, and nothing has changed.
  virtual ErrorCode ReplaceLinks(const Links&) = 0;

  // ---- Indexes of a table, by their numbers

  virtual bool CanAttachIndex(DBTableItemBase&) = 0;
  // Asks the user for an index file. Whether its indexes were attached; the user knows why not.
  virtual bool AttachIndex(CWnd* owner, DBTableItemBase&) = 0;
  virtual bool CanDeleteIndex(DBTableItemBase&, uint16_t index) = 0;
  // The links follow. One that only this index has served goes with it.
  virtual ErrorCode DeleteIndex(DBTableItemBase&, uint16_t index) = 0;

  // Finds foreign keys during one run of smart linking.
  virtual std::unique_ptr<ForeignKeyLookup> NewForeignKeyLookup(ForeignKeyLookup::LogOn) = 0;
};

// The tables of a report that reads no dictionary. The database must outlive it.
class ReportLinkContext final : public LinkContext {
 public:
  explicit ReportLinkContext(DBOpenedDatabase& database) : database_(database) {}

  Tables GetTables() override;
  std::unique_ptr<DBTableLink> NewLink() override;
  Links GetLinks() override;
  ErrorCode ReplaceLinks(const Links&) override;
  bool CanAttachIndex(DBTableItemBase&) override;
  bool AttachIndex(CWnd* owner, DBTableItemBase&) override;
  bool CanDeleteIndex(DBTableItemBase&, uint16_t index) override;
  ErrorCode DeleteIndex(DBTableItemBase&, uint16_t index) override;
  std::unique_ptr<ForeignKeyLookup> NewForeignKeyLookup(ForeignKeyLookup::LogOn) override;

 private:
  DBOpenedDatabase& database_;
};

}  // namespace vr
