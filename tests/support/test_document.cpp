/*
 * Builds a small dictionary document directly over opened tables and formulas. Adding a table
 * opens it in the catalog's list and wraps each physical field in a shown one; formulas go through
 * the field manager into a table of their own. For reading, fields first collect their source
 * tables, which also selects the physical fields, and afterwards copy values from those records.
 * Links and lookups use the names shown at that moment, so tables have to be added and renamed
 * before anything refers to them.
 */
#include "support/test_document.h"

#include <algorithm>

#include "database/access/registry/log_on.h"
#include "database/documents/document_fields.h"
#include "framework/base/text.h"

namespace vr {
namespace {

// Keeps each table once, in the order of first use, however many of its fields are collected.
void noteSource(std::vector<DBTableSource*>& tables, DBTableSource& table) {
  if (!std::ranges::count(tables, &table)) tables.push_back(&table);
}

class PhysicalTestField final : public TestDictField {
 public:
  // Holds a reference to the physical field, so the source table has to outlive this object.
  PhysicalTestField(uint32_t id, DictTable& table, DBTableField& field)
      : TestDictField(id, table, lowerText(field.GetName())), field_(field) {}

  FieldType GetValueType() const override { return field_.GetPhysFieldInfo().type; }
  uint16_t GetLength() const override { return field_.GetPhysFieldInfo().length; }
  // The physical name, not the shown one. It stays the same when the shown table is renamed, and
  // FindMatchingField falls back on it.
  std::string GetReferenceName() const override { return field_.GetQualifiedName(); }
  DBTableField* GetPhysicalField() const override { return &field_; }
  DBTableSource* GetSourceTable() const override { return &field_.GetOwner(); }

  // More than a query: it selects the field for the flat record, from which CopyValue later reads.
  // So it has to run before the records are read.
  bool CollectSourceTables(std::vector<DBTableSource*>& tables) override {
    field_.GetOwner().SelectFlatField(field_);
    noteSource(tables, field_.GetOwner());
    return true;
  }
  // The counterpart for keys: it selects the field for the second record, which CopyKeyValue
  // reads.
  bool CollectSourceFields(std::vector<DBTableSource*>& tables) override {
    field_.GetOwner().SelectSecondField(field_);
    noteSource(tables, field_.GetOwner());
    return true;
  }
  ErrorCode CopyValue(std::span<std::byte> to, uint16_t& length) override {
    return field_.GetValue(to, length);
  }
  ErrorCode CopyKeyValue(std::span<std::byte> to, uint16_t& length) override {
    return field_.GetSecondValue(to, length);
  }
  ErrorCode GetMemoValue(const std::byte* slot, std::string& contents) override {
    return field_.GetOwner().FetchMemoField(slot, GetValueType(), contents);
  }

 private:
  DBTableField& field_;
};

// It takes even its keys from the flat records.
class FormulaTestField final : public TestDictField {
 public:
  FormulaTestField(uint32_t id, DictTable& table, std::string_view name, RDFormulaFieldDefinition& formula)
      : TestDictField(id, table, std::string(name)), formula_(formula) {}

  FieldType GetValueType() const override { return formula_.GetValueType(); }
  uint16_t GetLength() const override { return uint16_t(formula_.GetLength()); }
  std::string GetReferenceName() const override { return formula_.GetFormulaName(); }
  bool IsFormulaField() const override { return true; }
  bool IsWhileReadingRecords() const override { return formula_.IsEvaluatedWhileReadingRecords(); }
  // The first field that the formula names, directly or through another formula, decides. A
  // formula that names none has no source table.
  DBTableSource* GetSourceTable() const override {
    const std::vector<DictField*> named = namedFields(formula_);
    return named.empty() ? nullptr : named[0]->GetSourceTable();
  }

  // False for a formula that is not compiled, or as soon as one named field cannot be collected;
  // tables noted before that remain in the list. A compiled formula without fields succeeds and
  // adds nothing.
  bool CollectSourceTables(std::vector<DBTableSource*>& tables) override {
    return formula_.IsCompiled() && std::ranges::all_of(namedFields(formula_), [&](DictField* named) {
             return named->CollectSourceTables(tables);
           });
  }
  // Evaluates anew at each call, so the records of the named fields have to be current. A value
  // longer than the buffer is cut off. The whole buffer is cleared first, so no old bytes remain
  // behind a short value: 8 bytes copied into 20 give a length of 8 and 12 zero bytes.
  ErrorCode CopyValue(std::span<std::byte> to, uint16_t& length) override {
    if (auto e = formula_.Evaluate({})) return e;
    const ValueBytes value = ValueBytes::Copy(GetValueType(), formula_.GetResultData());
    length = uint16_t(std::min(value.size(), to.size()));
    std::ranges::fill(to, std::byte());
    std::copy_n(static_cast<const std::byte*>(value.data()), length, to.begin());
    return 0;
  }

 private:
  // Replaces each named formula by the fields that it names in turn, so the result holds none of
  // the formulas themselves. A field named twice appears twice. Formulas must not name each other
  // in a circle, or this would not end. A named field of a kind that is neither formula nor
  // dictionary field makes the cast throw.
  static std::vector<DictField*> namedFields(const RDFormulaFieldDefinition& formula) {
    std::vector<DictField*> fields;
    for (RDFieldDefinition* named : formula.GetReferencedFields()) {
      if (auto* inner = dynamic_cast<RDFormulaFieldDefinition*>(named))
        std::ranges::copy(namedFields(*inner), std::back_inserter(fields));
      else
        fields.push_back(&dynamic_cast<DictFieldDefinition&>(*named).GetDictField());
    }
    return fields;
  }

  RDFormulaFieldDefinition& formula_;
};

// The qualified names of "table.field,field".
std::vector<std::string> namesAtLinkEnd(const std::string& text) {
  // For "orders.customer,region" this is 7. The loop takes 7 to 15 as "customer" and 16 to 22 as
  // "region", puts "orders." before both, and ends when start is 23. Without a dot, npos + 1 wraps
  // to 0 and the prefix is empty.
  const size_t first = text.find('.') + 1;
  std::vector<std::string> names;
  for (size_t start = first, end = 0; start <= text.size(); start = end + 1) {
    end = std::min(text.find(',', start), text.size());
    names.push_back(text.substr(0, first) + text.substr(start, end - start));
  }
  return names;
}

}  // namespace

// Without a source the table starts empty; its fields come later through AddFormulaField.
std::unique_ptr<DictTable> TestDocumentCatalog::CreateFormulaTable(std::string_view name, std::string_view) {
  return std::make_unique<TestDictTable>(*this, std::string(name), nullptr);
}

// Table and fields draw their ids from the same catalog, so ids do not repeat among its tables.
// The fields are made in physical order, on which BuildIndexList relies.
TestDictTable::TestDictTable(TestCatalog& catalog, std::string name, DBTableSource* source)
    : DictTable(catalog.NextId()), shownName(std::move(name)), catalog_(catalog), source_(source) {
  for (size_t i = 0; source && i < source->GetFieldCount(); ++i)
    fields.push_back(std::make_unique<PhysicalTestField>(catalog.NextId(), *this, source->GetField(i)));
}

std::vector<DBTableItemIndex> TestDictTable::BuildIndexList() {
  std::vector<DBTableItemIndex> list;
  for (const IndexDescription& index : source_ ? source_->BuildIndexInfo().indexes : TableIndexes().indexes) {
    DBTableItemIndex& shown = list.emplace_back();
    // A key is a physical field position and is used directly as a position in `fields`.
    for (const uint16_t key : index.keyFields) shown.keyFields.push_back(fields[key].get());
  }
  return list;
}

DictField& TestDictTable::AddFormulaField(std::string_view name, RDFormulaFieldDefinition& formula) {
  return *fields.emplace_back(std::make_unique<FormulaTestField>(catalog_.NextId(), *this, name, formula));
}

// The field must be one of this table's own; it is sought by address, not by name. It is moved out
// before its slot is erased, so it lives on and belongs to the caller.
std::unique_ptr<DictField> TestDictTable::RemoveField(DictField& field) {
  const auto found = std::ranges::find_if(fields, [&](const auto& own) { return own.get() == &field; });
  std::unique_ptr<DictField> removed = std::move(*found);
  fields.erase(found);
  return removed;
}

template <class Base>
TestDocumentOf<Base>::TestDocumentOf(uint32_t id) : Base(id) {
  this->useAliasNames = true;
  catalog.document = this;
  // Made last, when the catalog already knows its document, since the manager gets the document
  // itself.
  manager_ = std::make_unique<DictFieldManager>(*this);
}

template <class Base>
TestDocumentOf<Base>::~TestDocumentOf() = default;

template <class Base>
TestDictTable& TestDocumentOf<Base>::addSource(const std::string& alias, const DBDataFileRequest& request) {
  DBAddedSources added;
  QMThrowError(catalog.tables.DBPromptAndOpenDataFile(request, added));
  // Physical and shown table start with the same name. Changing shownName later leaves the
  // physical alias as it is.
  added.tables.at(0)->SetTableName(alias);
  return *tables.emplace_back(std::make_unique<TestDictTable>(catalog, alias, added.tables[0]));
}

template <class Base>
TestDictTable& TestDocumentOf<Base>::addServerTable(const std::string& alias, DBServerLogOn logOn,
                                                    const std::string& location) {
  DBSessionAnswer answer;
  // Without prompting, a log-on that lacks something fails here instead of waiting for a dialog.
  QMThrowError(DBRegistryLogOnSession(kSqlDriver, logOn, {.mayPrompt = false}, answer));
  TestDictTable& table = addSource(alias, {location.empty() ? alias : location, answer.session->handle});
  QMThrowError(table.GetPhysicalTable()->SetLogOnInfo(logOn));
  return table;
}

template <class Base>
TestDictTable& TestDocumentOf<Base>::addFile(const std::string& alias, const std::string& path) {
  return addSource(alias, {.path = path, .showNotRecognized = false});
}

// The use makes it compile.
template <class Base>
RDFormulaFieldDefinition& TestDocumentOf<Base>::addFormula(const std::string& name, const std::string& text) {
  RDFormulaFieldDefinition& formula = *manager_->GetOrCreateFormula(name, DictCreate::IfMissing);
  formula.SetFormulaText(text);
  // Has to follow SetFormulaText, because the text is compiled at this point. The fields that it
  // names must therefore be in the document already.
  formula.AddUse();
  return formula;
}

// Both ends are looked up by their shown names, and each end lies in one table because
// namesAtLinkEnd repeats the table for every field. From-fields and to-indexes correspond by
// position, so both texts have to list their fields in the same order.
template <class Base>
void TestDocumentOf<Base>::link(const TestLink& described) {
  DictLinkDescription made = {
      .lookupType = described.lookup, .partialMatch = described.partialMatch, .joinType = described.join};
  for (const std::string& name : namesAtLinkEnd(described.from)) made.fromFields.push_back(&field(name));
  made.from = made.fromFields[0]->GetTable();
  for (const std::string& name : namesAtLinkEnd(described.to)) {
    // A to-field has to be a physical one, since a formula field has no physical field to give.
    const DBTableField& key = *field(name).GetPhysicalField();
    made.to = field(name).GetTable();
    made.toIndexes.push_back(key.GetOwner().FindIndexByKeyNames(key.GetName()));
  }
  AddLink(made);
}

// The cast holds because the shown tables and the formula table are both TestDictTables, whose
// fields all derive from TestDictField.
template <class Base>
TestDictField& TestDocumentOf<Base>::field(std::string_view qualifiedName) {
  DictField* found = FindFieldByQualifiedName(qualifiedName);
  if (!found) QMThrowError(QMSetError(error::dictionaryFieldNotFound, 0, std::string(qualifiedName)));
  return static_cast<TestDictField&>(*found);
}

template <class Base>
size_t TestDocumentOf<Base>::GetTableCount() const {
  // The comparison adds 0 or 1: two tables and one formula make 3, and without a formula it is 2.
  return tables.size() + (manager_->GetFormulaTable().GetFieldCount() > 0);
}

template <class Base>
DictTable& TestDocumentOf<Base>::GetTable(size_t position) const {
  // Every position past the tables leads to the formula table, so callers have to stay below
  // GetTableCount.
  return position < tables.size() ? *tables[position] : manager_->GetFormulaTable();
}

template <class Base>
std::vector<DBTableSource*> TestDocumentOf<Base>::CollectTables() {
  std::vector<DBTableSource*> sources;
  for (size_t i = 0; i < catalog.tables.GetCount(); ++i) sources.push_back(&catalog.tables.GetAt(i));
  return sources;
}

template <class Base>
DictLink& TestDocumentOf<Base>::AddLink(const DictLinkDescription& description) {
  return *links.emplace_back(std::make_unique<TestDictLink>(description));
}

// A table id of 0 accepts the field in whichever table it is.
template <class Base>
DictField* TestDocumentOf<Base>::FindFieldById(uint32_t fieldId, uint32_t tableId) {
  return DBFindShownField(*this, [&](const DictField& shown) {
    return shown.GetID() == fieldId && (tableId == 0 || shown.GetTable()->GetID() == tableId);
  });
}

template <class Base>
DictField* TestDocumentOf<Base>::FindFieldByQualifiedName(std::string_view name) {
  return DBFindShownField(*this, [&](const DictField& shown) { return shown.GetQualifiedName() == name; });
}

// Shown names come first. If none fits, the reference name still finds the same physical field
// under a table that is shown by another name.
template <class Base>
DictField* TestDocumentOf<Base>::FindMatchingField(const DictField& other) {
  if (DictField* same = FindFieldByQualifiedName(other.GetQualifiedName())) return same;
  return DBFindShownField(
      *this, [&](const DictField& shown) { return shown.GetReferenceName() == other.GetReferenceName(); });
}

// The member templates are defined in this source file, so other files can link only against the
// bases instantiated here. A further base needs its own line.
template class TestDocumentOf<DictDocument>;
template class TestDocumentOf<DictQueryDocument>;

}  // namespace vr
