/*
 * Keeps the member selection, the options and the alias tables of cube fields, and answers
 * questions about members from the tables' records. Nearly all work on one field goes through
 * withField, which turns a handle into an OlapColumn. The selection lives in the field's
 * subFields, as records with a flag and a code; the parent and child pairs of a dimension are in
 * its values. AddMembers, LearnDimension and ReadMembers open the outline to fetch descriptions,
 * while the other functions use the records that are there. Changes to records must be followed by
 * dropping the indexes that DBOutline holds.
 */
#include "olap/outline/olap_database.h"

#include <algorithm>

#include "database/access/registry/driver_names.h"
#include "database/definition/table_drivers.h"
#include "framework/base/text.h"
#include "platform/window/wait_cursor.h"

namespace vr::OLAPDatabase {
namespace {

constexpr char kConsolidations[] = "+-*/%~";

// Whether a generation, a level or the like is selected by its name, and not a single member. The length of a
// description is the code of its selection.
bool isNamed(const MemberDescription& member) {
  return member.length >= olapCode::FirstOtherCode;
}

template <class Work>
ErrorCode withField(DBOpenedDatabase& database, DBFieldHandle handle, Work work) {
  // A handle without a column ends here with its error, and `work` is not called. Work that
  // returns nothing counts as a success; the choice is made when the template is compiled, so both
  // kinds of lambda fit.
  OlapColumn column;
  if (auto e = FindOlapColumn(database, handle, column)) return e;
  return guarded([&]() -> ErrorCode {
    if constexpr (std::is_void_v<decltype(work(column))>) {
      work(column);
      return 0;
    } else {
      return work(column);
    }
  });
}

// A field's member records, each selected with one code.
class SelectedRecords {
 public:
  explicit SelectedRecords(DBFieldRecord& field) : records_(field.subFields) {
    // Places are noted as numbers, not pointers, because Add can grow the vector and so move its
    // records. They hold only as long as nobody else erases or inserts records while this object
    // lives.
    for (size_t i = 0; i < records_.size(); ++i) places_.emplace(lowerText(records_[i].name), i);
  }

  // One name may have several records, one for each code. If "East" is selected with the code
  // Member, adding it with Children makes a second record, while adding it with Member again finds
  // the first and changes nothing. A code from FirstOtherCode on does not take over an unselected
  // record, which describes a single member.
  void Add(const OlapMember& wanted) {
    const std::string name = lowerText(wanted.name);
    const auto [first, last] = places_.equal_range(name);
    // A record that is not selected yet can take the code of any single member.
    const auto isFit = [&](const auto& place) {
      const MemberDescription& known = records_[place.second];
      return known.selected ? known.length == wanted.code : wanted.code < olapCode::FirstOtherCode;
    };
    auto found = std::find_if(first, last, isFit);
    if (found == last) {
      // The size before the growth is the place that the next line gives to the new record.
      found = places_.emplace(name, records_.size());
      records_.emplace_back().name = wanted.name;
    }
    // The reference is taken only now, because emplace_back may have moved all records.
    MemberDescription& record = records_[found->second];
    record.length = wanted.code;
    record.selected = true;
  }

 private:
  std::vector<MemberDescription>& records_;
  std::unordered_multimap<std::string, size_t> places_;  // by small letters
};

// Generations, levels and the like (`named`) go. The record of a member stays, for what it tells of that.
void deselect(DBOpenedDatabase& database, DBFieldRecord& field, bool named) {
  if (named) {
    std::erase_if(field.subFields, isNamed);
  } else {
    for (MemberDescription& member : field.subFields)
      if (!isNamed(member)) {
        member.selected = false;
        member.length = 0;
      }
  }
  // Records may have gone or moved, so indexes made from them must not be used again.
  DBOutline::Of(database).ForgetIndexes();
}

// Appends to `members` without emptying it, so a caller can gather several fields or both kinds in
// one list.
ErrorCode listSelected(DBOpenedDatabase& database, DBFieldHandle handle, bool named, Members& members) {
  return withField(database, handle, [&](OlapColumn column) {
    for (const MemberDescription& member : column.field->subFields)
      if (member.selected && isNamed(member) == named) members.push_back({member.name, member.length});
  });
}

std::vector<DBTableRecord*> cubesNamed(const DBOpenedDatabase& database, std::string_view name) {
  std::vector<DBTableRecord*> tables;
  for (const auto& table : database.Connection().Tables())
    if (DBIsCubeTable(*table) && equalInAnyCase(table->name, name)) tables.push_back(table.get());
  return tables;
}

}  // namespace

// ---- The selection

ErrorCode AddMembers(DBOpenedDatabase& database, DBFieldHandle handle, const Members& members) {
  return withField(database, handle, [&](OlapColumn column) -> ErrorCode {
    const CWaitCursor waiting;
    OLAPOutlineReader reader(database, *column.table);
    if (auto e = reader.OpenOutline()) return e;
    // The fetch comes before any record is marked, so if it fails, the new members are not added
    // to the selection.
    if (auto e = reader.FetchPartialOutline(column, members)) return e;
    // The places are noted once, on construction, so this has to stand after the fetch, in case
    // that adds records to the field.
    SelectedRecords records(*column.field);
    for (const OlapMember& member : members) records.Add(member);
    reader.DescribeSelected(column);
    DBOutline::Of(database).ForgetIndexes();
    // An error in closing is reported although the members are selected by then.
    return reader.CloseOutline();
  });
}

ErrorCode SetMembersFromList(DBOpenedDatabase& database, DBFieldHandle handle, const Members& members) {
  return withField(database, handle, [&](OlapColumn column) {
    // Both kinds must go before SelectedRecords is made, because erasing shifts the places that it
    // notes. An empty list therefore just clears the selection. The outline is not read here, so a
    // new record has only its name, code and flag.
    for (const bool named : {false, true}) deselect(database, *column.field, named);
    SelectedRecords records(*column.field);
    for (const OlapMember& member : members) records.Add(member);
  });
}

ErrorCode ListSelectedMembers(DBOpenedDatabase& database, DBFieldHandle handle, Members& members) {
  return listSelected(database, handle, /*named=*/false, members);
}
ErrorCode ListNamedMembers(DBOpenedDatabase& database, DBFieldHandle handle, Members& members) {
  return listSelected(database, handle, /*named=*/true, members);
}
ErrorCode ClearSelection(DBOpenedDatabase& database, DBFieldHandle handle) {
  return withField(database, handle, [&](OlapColumn column) { deselect(database, *column.field, false); });
}
ErrorCode ClearNamedMembers(DBOpenedDatabase& database, DBFieldHandle handle) {
  return withField(database, handle, [&](OlapColumn column) { deselect(database, *column.field, true); });
}

void DeselectAll(DBOpenedDatabase& database) {
  for (const auto& table : database.Connection().Tables())
    if (DBIsCubeTable(*table))
      for (DBFieldRecord& field : table->fields)
        for (const bool named : {false, true}) deselect(database, field, named);
}

// ---- Options

ErrorCode SetOptions(DBOpenedDatabase& database, DBFieldHandle handle, TopN options) {
  return withField(database, handle, [&](OlapColumn column) {
    uint16_t* word = &column.field->leadingWords[OlapFirstOption];
    // A count of 0 means "leave as it is": {10, 0, 5} over {3, 4, 0} gives {10, 4, 5}. The word
    // moves on even then, to stay in step with the counts. Only ResetOptions brings a count back
    // to 0.
    for (const uint16_t count : {options.top, options.bottom, options.third}) {
      if (count != 0) *word = count;
      ++word;
    }
  });
}

ErrorCode GetOptions(DBOpenedDatabase& database, DBFieldHandle handle, TopN& options) {
  return withField(database, handle, [&](OlapColumn column) {
    const uint16_t* words = &column.field->leadingWords[OlapFirstOption];
    options = {words[0], words[1], words[2]};
  });
}

ErrorCode ResetOptions(DBOpenedDatabase& database, DBFieldHandle handle) {
  return withField(database, handle, [&](OlapColumn column) {
    std::fill_n(&column.field->leadingWords[OlapFirstOption], size_t(OlapOptionCount), uint16_t(0));
  });
}

// ---- Alias tables

ErrorCode SetAliasTable(DBOpenedDatabase& database, DBFieldHandle handle, std::string table) {
  return withField(database, handle,
                   [&](OlapColumn column) { column.field->firstExtraText = std::move(table); });
}

ErrorCode GetAliasTable(DBOpenedDatabase& database, DBFieldHandle handle, std::string& table) {
  return withField(database, handle, [&](OlapColumn column) { table = column.field->firstExtraText; });
}

bool SetAliasTableOfTable(DBOpenedDatabase& database, std::string_view name, const std::string& aliasTable) {
  const std::vector<DBTableRecord*> tables = cubesNamed(database, name);
  for (DBTableRecord* table : tables)
    for (DBFieldRecord& field : table->fields) field.firstExtraText = aliasTable;
  // The answer is false only if the connection has tables but no cube of this name. A connection
  // without tables counts as a success, though nothing was set.
  return !tables.empty() || database.Connection().Tables().empty();
}

bool GetAliasTableOfTable(const DBOpenedDatabase& database, std::string_view name, std::string& aliasTable) {
  aliasTable.clear();
  // Each path through the body returns, so the first cube of that name decides.
  for (const DBTableRecord* table : cubesNamed(database, name)) {
    if (table->fields.empty()) return true;
    const std::string& first = table->fields[0].firstExtraText;
    // The String fields must agree with the first field, whatever the case of their letters. If
    // one differs, `aliasTable` stays empty, and the answer tells whether that field has an alias
    // table: with "Default" first, a field with "Long" gives true and one with no text gives
    // false.
    for (const DBFieldRecord& field : table->fields)
      if (field.type == FieldType::String && !equalInAnyCase(field.firstExtraText, first))
        return !field.firstExtraText.empty();
    aliasTable = first;
    return true;
  }
  return database.Connection().Tables().empty();
}

// ---- Members

static std::string shownName(const KnownMembers& members, const std::string& name, bool useAliases) {
  // An unknown member, or one without an alias, keeps its name even where aliases are wanted.
  const MemberDescription* member = useAliases ? members.FindByName(name) : nullptr;
  return member && !member->alias.empty() ? member->alias : name;
}

ErrorCode LearnDimension(DBOpenedDatabase& database, DBFieldHandle handle) {
  // Without an outline there is nothing to learn, and that is no error.
  if (!HasOutline(database)) return 0;
  return withField(database, handle, [&](OlapColumn column) -> ErrorCode {
    OLAPOutlineReader reader(database, *column.table);
    if (auto e = reader.OpenOutline()) return e;
    if (auto e = reader.FetchAllOutlineInfo(column)) return e;
    reader.DescribeSelected(column);
    return 0;
  });
}

ErrorCode GetFieldName(DBOpenedDatabase& database, DBFieldHandle handle, std::string& name) {
  return withField(database, handle, [&](OlapColumn column) { name = column.field->name; });
}

ErrorCode GetChildren(DBOpenedDatabase& database, DBFieldHandle handle, std::string_view text,
                      bool useAliases, std::vector<OlapChild>& children) {
  return withField(database, handle, [&](OlapColumn column) {
    const KnownMembers members(*column.dimension);
    const MemberDescription* member = useAliases ? members.Find(text) : nullptr;
    // The pairs hold names, so an alias is turned into its name first. A text that no member is
    // known by is still compared as a name. The children come in the order of the pairs.
    const std::string name = lowerText(member ? member->name : text);
    children.clear();
    for (const auto& [parent, child] : column.dimension->values) {
      if (lowerText(parent) != name) continue;
      const MemberDescription* known = members.FindByName(child);
      // Levels count from below, so a level other than 0 means that the child has children itself.
      // A child without a description is told as having none.
      children.push_back({shownName(members, child, useAliases), known && known->level != 0});
    }
  });
}

ErrorCode HasAlias(DBOpenedDatabase& database, DBFieldHandle handle, std::string_view alias, bool& has) {
  return withField(database, handle, [&](OlapColumn column) {
    has = std::ranges::any_of(column.dimension->subFields, [&](const MemberDescription& member) {
      // Members without an alias are passed over, so that an empty text does not match them.
      return !member.alias.empty() && equalInAnyCase(member.alias, alias);
    });
  });
}

ErrorCode DescribeMember(DBOpenedDatabase& database, DBFieldHandle handle, std::string_view text,
                         std::string& description) {
  return withField(database, handle, [&](OlapColumn column) {
    description.clear();
    // The KnownMembers object is gone after this line, so the pointer that Find gives has to lead
    // into the dimension's own records.
    const MemberDescription* member = KnownMembers(*column.dimension).Find(text);
    if (!member) return;
    // The array's size includes the closing zero, so the operators have the numbers 0 to 5. Number
    // 3 gives "/", and one past the end, such as 6, is shown as "+".
    const size_t operation =
        member->consolidation < std::size(kConsolidations) - 1 ? member->consolidation : 0;
    // With text "East", alias "Eastern", dimension "Region", generation 2, level 1 and operation
    // 0, this gives "East(Eastern), Region, Generation 2, Level 1, (+)". Without the alias it
    // begins "East, Region".
    description = std::string(text) + (member->alias.empty() ? ", " : "(" + member->alias + "), ") +
                  column.dimension->name + ", Generation " + std::to_string(member->generation) + ", Level " +
                  std::to_string(member->level) + ", (" + kConsolidations[operation] + ')';
  });
}

ErrorCode GetMemberGeneration(DBOpenedDatabase& database, DBFieldHandle handle, std::string_view name,
                              uint16_t& generation) {
  return withField(database, handle, [&](OlapColumn column) {
    const MemberDescription* member = KnownMembers(*column.dimension).FindByName(name);
    // Generations begin with 1, so 0 can stand for an unknown member.
    generation = member ? member->generation : 0;
  });
}

ErrorCode GetMemberAlias(DBOpenedDatabase& database, DBFieldHandle handle, std::string_view name,
                         std::string& alias) {
  return withField(database, handle, [&](OlapColumn column) {
    const MemberDescription* member = KnownMembers(*column.dimension).FindByName(name);
    // An unknown member and one without an alias both give an empty text, so the caller cannot
    // tell them apart.
    alias = member ? member->alias : "";
  });
}

// Damaged pairs may form a circle, so there are no more steps than pairs.
std::optional<std::string> AncestorOf(DBOpenedDatabase& database, const DBFieldRecord& dimension,
                                      std::string_view text, uint16_t generation, bool useAliases) {
  const KnownMembers& members = DBOutline::Of(database).MembersOf(database, dimension);
  const MemberDescription* member = useAliases ? members.Find(text) : nullptr;
  std::string_view below = member ? std::string_view(member->name) : text;
  // The climb begins at the parent, so the member's own generation is not looked at. With the
  // pairs World-Europe and Europe-France, asking for generation 1 of "France" meets Europe (2) in
  // the first step and World (1) in the second, which is as many steps as there are pairs.
  for (size_t steps = 0; steps < dimension.values.size(); ++steps) {
    const std::string* parent = members.FindParent(below);
    if (!parent) return {};
    // A parent without a description cannot be matched by generation, but the climb goes on
    // through it.
    const MemberDescription* known = members.FindByName(*parent);
    if (known && known->generation == generation) return shownName(members, *parent, useAliases);
    below = *parent;
  }
  return {};
}

ErrorCode FindAncestor(DBOpenedDatabase& database, DBFieldHandle handle, std::string_view member,
                       uint16_t generation, bool useAliases, std::optional<std::string>& ancestor) {
  return withField(database, handle, [&](OlapColumn column) {
    DBOutline::Of(database).ForgetIndexes();  // The tables may have changed since the last read.
    ancestor = AncestorOf(database, *column.dimension, member, generation, useAliases);
  });
}

// ---- The whole database

size_t GetDimensionCount(const DBOpenedDatabase& database) {
  // Flagged fields are counted cube by cube, so a dimension that stands in two cubes counts twice.
  size_t count = 0;
  for (const auto& table : database.Connection().Tables())
    if (DBIsCubeTable(*table))
      count += size_t(std::ranges::count_if(table->fields, [](const DBFieldRecord& field) {
        return field.leadingWords[OlapIsDimension] != 0;
      }));
  return count;
}

void AddOptionFlags(DBOpenedDatabase& database, uint8_t high, uint8_t low) {
  // Flags are only added, never taken away. A high byte of 1 and a low byte of 2 set the bits of
  // 0x0102.
  database.options.dataSourceWord |= uint16_t(high << 8 | low);
}

ErrorCode ReadMembers(DBOpenedDatabase& database) {
  // This removes pairs and unselected records but leaves the selected ones, from which the loop
  // below learns what to fetch again.
  DropMemberCaches(database);
  return guarded([&]() -> ErrorCode {
    for (const auto& table : database.Connection().Tables()) {
      if (!DBIsCubeTable(*table)) continue;
      OLAPOutlineReader reader(database, *table);
      bool isOpen = false;
      for (const OlapColumn& column : OlapColumnsOf(*table)) {
        Members selected;
        for (const MemberDescription& member : column.field->subFields)
          if (member.selected) selected.push_back({member.name, member.length});
        if (selected.empty()) continue;
        // The outline is opened at the first field that has a selection, and once for each cube. A
        // cube where nothing is selected is not opened at all.
        if (!std::exchange(isOpen, true))
          if (auto e = reader.OpenOutline()) return e;
        if (auto e = reader.FetchPartialOutline(column, selected)) return e;
        reader.DescribeSelected(column);
      }
    }
    return 0;
  });
}

void DropMemberCaches(DBOpenedDatabase& database) {
  for (const auto& table : database.Connection().Tables()) {
    if (!DBIsCubeTable(*table)) continue;
    for (DBFieldRecord& field : table->fields) {
      field.values.clear();
      // Selected records must stay, because they are the only place where the selection is kept.
      std::erase_if(field.subFields, [](const MemberDescription& member) { return !member.selected; });
    }
  }
  // The outline goes as well, since its indexes were made from the records just removed.
  database.outline.reset();
}

}  // namespace vr::OLAPDatabase
