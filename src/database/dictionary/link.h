// A link of a dictionary: fields of one table are looked up through indexes of another one's physical table.
// The record 0x502B has room for ten of each, and what it lacks is 0:
//
//    0   id
//    4   the physical from-table's id, or 2 when there is none;   8   the same for the to-table
//   12   the ids of the from-fields' physical fields, 0 for a formula
//   52   the ids of the indexes                                       all of 32 bits, those below of 16
//   92   number of from-fields, number of indexes, look-up type, partial match, type of join
//
// 0x502C has the help text. Behind its zero follow the names of the formulas, each with a zero of its own.
// Other programs write none, and do not read on.
//
// The tables are sought in the master view, also for the links of other views.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "database/dictionary/field.h"

namespace vr {

class DictStoredLink final : public DictLink {
 public:
  static constexpr size_t kMostFields = 10, kMostIndexes = 10;

  // Makes a link. Without an id it gets the catalog's next one.
  DictStoredLink(DictStoredCatalog&, DictDocument& view, DictLinkDescription = {}, uint32_t id = 0);

  DictDocument& GetView() const { return *view_; }
  void SetView(DictDocument& view) { view_ = &view; }

  const std::string& GetHelpText() const { return helpText_; }
  void SetHelpText(std::string_view);
  // Changing a table empties the list that belongs to it. Hardly any of these setters and of the questions
  // below has a caller but tests: the designer only adds links.
  void SetFromTable(DictTable*);
  void SetToTable(DictTable*);
  void SetFromFields(std::vector<DictField*>);
  void SetToIndexes(std::vector<DBTableIndex*>);
  void SetLookupType(DBLookupType);
  void SetPartialMatch(bool);
  void SetJoinType(SQLJoinType);

  // ---- What it is. These need an open link where they ask for fields or indexes.

  // Whether one server has both physical tables. Also: UsesServerJoin.
  bool IsServerLink() const;
  bool AllowsServerJoin() const;                 // Not from a stored procedure to a table on its server.
  std::optional<FieldType> GetFromType() const;  // Of the first from-field; nothing for a formula.
  bool EndsOnTextKey() const;                    // The last key field of a file's link is a text.
  bool HasOtherLinksFromTable() const;           // The view also links the from-table to another table.
  std::string BuildName() const;                 // "from--->to"
  std::string GetDescription() const;            // A sentence for the designer.
  // Answers why the view cannot have this link, which may be one of its own. For one that it can have,
  // `warning` may tell that the lengths of the two sides differ.
  ErrorCode Validate(const DictDocument& view, std::string& warning) const;
  void SetFieldMode(uint16_t);  // Marks the fields that it joins (DictStoredField::SetFieldMode).
  // Whether it is to be saved when only what is used is: both its tables are marked, and its view is not the
  // master view.
  bool IsMarked();

  // ---- Stored forms. A link is of no use after a load that failed.

  // More than kMostFields or kMostIndexes answer error::notSupported.
  ErrorCode SaveToStream(QMTLVFile&);
  // When its tables are not in the master view, or a formula has no name, `isResolved` is false, and the link
  // is to be dropped.
  ErrorCode LoadFromStream(QMTLVFile&, bool& isResolved);
  // From its row of the catalog's links, or its description. Fields and indexes are read when the link is
  // first opened; one that is missing then fails that.
  ErrorCode LoadFromCatalog(DictRow);
  ErrorCode LoadFromHost(std::shared_ptr<const DictHostObject>);

  // ---- DictLink
  bool Open() override;
  void Close() override;
  DictTable* GetFromTable() const override { return made_.from; }
  DictTable* GetToTable() const override { return made_.to; }
  DBTableSource* GetFromPhysicalTable() const override;
  DBTableSource* GetToPhysicalTable() const override;
  std::span<DictField* const> GetFromFieldArray() const override { return made_.fromFields; }
  std::span<DBTableIndex* const> GetToIndexArray() const override { return made_.toIndexes; }
  DBLookupType GetLookupType() const override { return made_.lookupType; }
  bool GetPartialMatch() const override { return made_.partialMatch; }
  SQLJoinType GetJoinType() const override { return made_.joinType; }

 private:
  struct Record;
  struct StoredField {
    uint32_t physicalId;      // 0 for a formula.
    std::string formulaName;  // Without its "@".
  };

  template <class Value>
  void set(Value& member, Value value);
  void noteCounts();
  bool isLinkedIn(const DictDocument&) const;

  ErrorCode loadMembers();
  ErrorCode loadMembersFromCatalog();
  ErrorCode readFieldRows(std::vector<StoredField>&);
  ErrorCode takeField(const StoredField&);  // What is not found is left out.
  void takeIndex(uint32_t id);
  ErrorCode loadMembersFromHost();

  ErrorCode describe(Record&) const;
  void transfer(RecordRun&, Record&);
  ErrorCode writeTexts(QMTLVFile&, const Record&) const;
  ErrorCode readTexts(QMTLVFile&, Record&);

  DictStoredCatalog& catalog_;
  DictDocument* view_;
  DictLinkDescription made_;
  // How many it is known to have, before they are loaded.
  size_t declaredFieldCount_ = 0, declaredIndexCount_ = 0;
  uint32_t openCount_ = 0;
  std::string helpText_;
  std::shared_ptr<const DictHostObject> description_;
};

}  // namespace vr
