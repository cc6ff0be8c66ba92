/*
 * Compares a stored table with the driver's current one and moves the report over to the new form.
 * The comparison collects bits in a mask and marks the changes that reach the report's fields or
 * links. For the replacement, a renumbering object holds both forms and rewrites the numbers in
 * each link that touches the table; a trial run does the same on copies. Links point to the table
 * by address, so the old record has to be the report's own.
 */
#include "database/access/table_comparison.h"

#include <algorithm>
#include <span>

#include "database/access/file_location.h"
#include "database/access/registry/driver_names.h"
#include "database/access/table_driver.h"
#include "framework/app/message.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint32_t kLinkDiscardedText = 17108;

enum class Mapping { NotNeeded, Needed };

void noteChange(DBTableDifference& difference, bool changed, uint32_t bit,
                Mapping mapping = Mapping::NotNeeded) {
  if (!changed) return;
  difference.mask |= bit;
  if (mapping == Mapping::Needed) difference.needsMapping = true;
}

// A change of name, type or length asks for mapping. The other differences are only noted in the
// mask and let the comparison go on to the next field.
void compareFields(const DBFieldRecord& a, const DBFieldRecord& b, DBTableDifference& difference) {
  noteChange(difference, a.name != b.name, table_change::kFieldName, Mapping::Needed);
  noteChange(difference, a.type != b.type, table_change::kFieldType, Mapping::Needed);
  noteChange(difference, a.length != b.length, table_change::kFieldLength, Mapping::Needed);
  noteChange(difference, a.secondName != b.secondName, table_change::kFieldSecondName);
  noteChange(difference, a.typeWord1 != b.typeWord1, table_change::kFieldTypeWord1);
  noteChange(difference, a.typeWord2 != b.typeWord2, table_change::kFieldTypeWord2);
  noteChange(difference, a.keyLength != b.keyLength, table_change::kFieldKeyLength);
  noteChange(difference, a.typeWord4 != b.typeWord4, table_change::kFieldTypeWord4);
}

void compareStructure(const DBTableRecord& a, const DBTableRecord& b, DBTableDifference& difference) {
  const bool sameParameters =
      a.parameters.value_or(DBParamList()).Equals(b.parameters.value_or(DBParamList()));
  noteChange(difference, a.name != b.name, table_change::kName, Mapping::Needed);
  noteChange(difference, !sameParameters, table_change::kParameters, Mapping::Needed);
  noteChange(difference, a.fields.size() != b.fields.size(), table_change::kFieldCount, Mapping::Needed);
  // Unequal field counts have set needsMapping just above, so the loop does not start and
  // b.fields[i] stays in range. Within the first field that needs mapping, the remaining
  // properties are still compared.
  for (size_t i = 0; i < a.fields.size() && !difference.needsMapping; ++i)
    compareFields(a.fields[i], b.fields[i], difference);
  if (difference.needsMapping) return;

  // The key fields are compared by number, which works because the fields were found to match in
  // order. Where just other properties of the indexes differ, no mapping is needed.
  const bool sameKeys = std::ranges::equal(a.OwnIndexes(), b.OwnIndexes(), {}, &DBIndexRecord::keyFields,
                                           &DBIndexRecord::keyFields);
  noteChange(difference, !DBSameIndexes(a, b), table_change::kIndexes,
             sameKeys ? Mapping::NotNeeded : Mapping::Needed);
}

bool sameTableLocation(const DBTableRecord& a, const DBTableRecord& b, std::string_view reportFolder) {
  auto nameInFile = [](const DBTableRecord& table) {
    return table.databaseFile ? table.databaseFile->tableName : std::string();
  };
  if (!DBCompareNames(a.location, b.location, DBNameMatch::Loose) || nameInFile(a) != nameInFile(b))
    return false;
  if (a.isServerTable) return DBCompareNames(a.fileName, b.fileName, DBNameMatch::IgnoringCase);
  // Both paths are resolved from the report's folder first, so a relative and a full path to one
  // file can still agree.
  return sameStoredPath(DBResolveTablePath(a, reportFolder), DBResolveTablePath(b, reportFolder));
}

// Finds the fields and indexes of a table's old form in its new one.
class TableRenumbering {
 public:
  TableRenumbering(const DBTableRecord& before, const DBTableRecord& now, const DBFieldMapping& mapped)
      : before_(before), now_(now), mapped_(mapped) {}

  // Answers false when the link can no longer be made.
  bool Update(DBLinkRecord& link) const {
    // The table may stand at both ends of one link, so the second test follows even after the
    // first has applied. When the answer is false, some numbers may already have changed; both
    // callers pass a copy.
    if (link.from == &before_ && !renumberFields(link.fromFields)) return false;
    if (link.to != &before_) return true;
    // Taken before renumberIndexes, which may change some index numbers of the link and then fail.
    const std::vector<uint16_t> toFields = link.ToFields();
    return renumberIndexes(link) || chooseIndexOn(toFields, link);
  }

 private:
  // Each number in the list must be found again. The single index may be missing if there is a
  // list, whose first entry then takes its place.
  bool renumberIndexes(DBLinkRecord& link) const {
    for (uint16_t& number : link.indexes)
      if (!renumberIndex(number)) return false;
    if (!link.hasIndex || renumberIndex(link.index)) return true;
    if (link.indexes.empty()) return false;
    link.index = link.indexes.front();
    return true;
  }

  // The link may have used only the first keys of an index that is gone, or another may begin with the same
  // fields in another order. That of the link's pairs follows the index.
  bool chooseIndexOn(std::vector<uint16_t> toFields, DBLinkRecord& link) const {
    // The fields pair up by position, so the counts must agree. toFields is a copy and gets the
    // new numbers here, to be compared with the new indexes.
    if (toFields.size() != link.fromFields.size() || toFields.empty() || !renumberFields(toFields))
      return false;
    // With toFields {3, 1}, an index on {3, 1, 5} begins in order: mismatch has used up toFields.
    // One on {1, 3, 5} passes only beginsWithAll.
    const auto beginsInOrder = [&](const DBIndexRecord& index) {
      return std::ranges::mismatch(toFields, index.keyFields).in1 == toFields.end();
    };
    const auto beginsWithAll = [&](const DBIndexRecord& index) {
      return index.keyFields.size() >= toFields.size() &&
             std::ranges::is_permutation(toFields, std::span(index.keyFields).first(toFields.size()));
    };
    auto found = std::ranges::find_if(now_.indexes, beginsInOrder);
    // Only the last field may match partially, so that one has to stay the last.
    if (found == now_.indexes.end() && !link.partialMatch)
      found = std::ranges::find_if(now_.indexes, beginsWithAll);
    if (found == now_.indexes.end()) return now_.isServerTable && chooseIndexForEach(toFields, link);

    // The from side is put into the order of the keys. With toFields {3, 1}, fromFields {7, 8} and
    // keys {1, 3}, key 1 stands second and brings 8, key 3 brings 7: {8, 7}.
    std::vector<uint16_t> fromFields;
    for (const uint16_t key : std::span(found->keyFields).first(toFields.size()))
      fromFields.push_back(link.fromFields[size_t(std::ranges::find(toFields, key) - toFields.begin())]);
    link.fromFields = std::move(fromFields);
    link.SetIndexChoice(uint16_t(found - now_.indexes.begin()));
    if (!link.indexes.empty()) link.indexes = {link.index};
    return true;
  }

  // On a server, no index needs to hold all fields of a link. That of a file does.
  bool chooseIndexForEach(const std::vector<uint16_t>& toFields, DBLinkRecord& link) const {
    // Takes for each field the first index whose only key it is. The numbers follow the order of
    // toFields, so fromFields can stay. The caller has ruled out an empty list, so front() is
    // valid.
    std::vector<uint16_t> numbers;
    for (const uint16_t field : toFields) {
      const auto found =
          std::ranges::find(now_.indexes, std::vector<uint16_t>{field}, &DBIndexRecord::keyFields);
      if (found == now_.indexes.end()) return false;
      numbers.push_back(uint16_t(found - now_.indexes.begin()));
    }
    if (numbers.size() > kMostLinkIndexes) return false;
    link.SetIndexChoice(numbers.front());
    link.indexes = std::move(numbers);
    return true;
  }

  bool renumberFields(std::vector<uint16_t>& fields) const {
    for (uint16_t& field : fields) {
      // at() throws for a number that the old table does not have. An entry in the mapping wins
      // over the search by name, even when it says that the field is gone.
      const std::string& name = before_.fields.at(field).name;
      const auto mapping = mapped_.find(name);
      const std::optional<uint16_t> found =
          mapping != mapped_.end() ? mapping->second : DBFindFieldAgain(before_, name, now_);
      if (!found || *found >= now_.fields.size()) return false;
      field = *found;
    }
    return true;
  }

  // Tries three matches, from strict to loose: the whole index with its keys renumbered, the same
  // keys alone, then the key text. The last also serves an index without key fields, or one whose
  // fields were not all found.
  bool renumberIndex(uint16_t& number) const {
    if (number >= before_.indexes.size()) return false;
    const DBIndexRecord& old = before_.indexes[number];
    std::vector<uint16_t> keys = old.keyFields;
    auto found = now_.indexes.end();
    if (!keys.empty() && renumberFields(keys)) {
      // Several indexes may have these keys, and differ in their order or in being unique.
      DBIndexRecord same = old;
      same.keyFields = keys;
      found = std::ranges::find(now_.indexes, same);
      if (found == now_.indexes.end())
        found = std::ranges::find(now_.indexes, keys, &DBIndexRecord::keyFields);
    }
    if (found == now_.indexes.end())
      found = std::ranges::find_if(now_.indexes, [&](const auto& index) { return sameKeyText(old, index); });
    if (found == now_.indexes.end()) return false;
    number = uint16_t(found - now_.indexes.begin());
    return true;
  }

  // A driver may give as an expression what it gave as key fields before, or the other way round. The new key
  // may be the beginning of an old expression, as far as a whole term.
  bool sameKeyText(const DBIndexRecord& old, const DBIndexRecord& index) const {
    // An old expression A+B+C is cut to A+B when the new text is A+B, as a plus follows there. For
    // a new text A, the old AB+C has B at that place and stays whole.
    const std::string text = DBIndexKeyText(now_, index, "+");
    std::string oldText = DBIndexKeyText(before_, old, "+");
    if (old.keyFields.empty() && oldText.size() > text.size() && oldText[text.size()] == '+')
      oldText.resize(text.size());
    return !text.empty() && DBCompareNames(oldText, text, DBNameMatch::Loose);
  }

  const DBTableRecord& before_;
  const DBTableRecord& now_;
  const DBFieldMapping& mapped_;
};

}  // namespace

DBTableDifference DBCompareTableRecords(const DBTableRecord& stored, const DBTableRecord& current,
                                        std::string_view reportFolder) {
  DBTableDifference difference;
  compareStructure(stored, current, difference);
  // An empty connect text on either side counts as no change.
  const bool connectTextChanged =
      !stored.connectText.empty() && !current.connectText.empty() &&
      !DBCompareNames(stored.connectText, current.connectText, DBNameMatch::IgnoringCase);
  noteChange(difference, !sameTableLocation(stored, current, reportFolder), table_change::kLocation);
  noteChange(difference, stored.dictionaryFile != current.dictionaryFile, table_change::kDictionaryFile);
  noteChange(difference, stored.kind != current.kind, table_change::kKind);
  noteChange(difference, stored.subType != current.subType, table_change::kSubType);
  noteChange(difference, connectTextChanged, table_change::kConnectText);
  return difference;
}

// Keeps what the report has chosen for the fields of a cube, which no driver knows: the alias table, and all
// leading words but the first. That one is the driver's, and tells whether the field is a dimension
// (olap/outline/outline_reader.h).
static void keepCubeChoices(const DBTableRecord& stored, DBTableRecord& current,
                            const DBFieldMapping& mapped) {
  if (DBDriverFamilyOf(stored.driverName) != DBDriverFamily::Olap) return;
  for (const DBFieldRecord& field : stored.fields) {
    const auto now = mapped.find(field.name);
    // Unlike a link, a field without an entry is not sought by name here, and its choices are not
    // carried over.
    if (now == mapped.end() || now->second >= current.fields.size()) continue;
    DBFieldRecord& kept = current.fields[now->second];
    std::copy(field.leadingWords.begin() + 1, field.leadingWords.end(), kept.leadingWords.begin() + 1);
    kept.firstExtraText = field.firstExtraText;
  }
}

static void keepGeneratedIndexes(const DBTableRecord& stored, DBTableRecord& current) {
  // The generated indexes go over only while both tables have the same number of own ones. Both
  // callers do this before renumbering, so that links on such indexes can find them.
  if (stored.generatedIndexCount && stored.OwnIndexes().size() == current.OwnIndexes().size())
    DBMergeGeneratedIndexes(stored, current);
}

bool DBKeepsLinks(const DBConnectionRecord& connection, const DBTableRecord& stored, DBTableRecord current,
                  const DBFieldMapping& mapped) {
  // A rehearsal: `current` and each link are copies, so the connection stays as it is. `stored`
  // must be the connection's own record, or no link is recognized by its address.
  keepGeneratedIndexes(stored, current);
  const TableRenumbering renumbering(stored, current, mapped);
  return std::ranges::all_of(connection.links, [&](DBLinkRecord link) { return renumbering.Update(link); });
}

void DBReplaceTableRecord(DBConnectionRecord& connection, DBTableRecord& stored, DBTableRecord current,
                          const DBFieldMapping& mapped) {
  keepGeneratedIndexes(stored, current);
  if (current.location.empty()) current.location = stored.location;
  // The same file may be spelt in another way.
  if (stored.databaseFile && current.databaseFile &&
      sameStoredPath(stored.databaseFile->path, current.databaseFile->path))
    current.databaseFile->path = stored.databaseFile->path;
  keepCubeChoices(stored, current, mapped);

  const TableRenumbering renumbering(stored, current, mapped);
  DBLinkList kept;
  for (DBLinkRecord link : connection.links) {
    if (renumbering.Update(link))
      kept.push_back(std::move(link));
    else
      QMMessageBoxIds(textId::verifyDatabase, kLinkDiscardedText, MB_OK | MB_ICONEXCLAMATION, stored.name);
  }
  // The renumbering reads the old and the new fields, so `stored` is overwritten only when all
  // links are done. Moving into it keeps its address, to which the links point.
  connection.links = std::move(kept);
  stored = std::move(current);
  connection.OnFieldsChanged(stored);
}

}  // namespace vr
