// Describes a query for the info library that runs it (query/query_block_api.h).
#include <algorithm>
#include <deque>

#include "database/access/registry/driver_registry.h"
#include "database/dictionary/catalog.h"
#include "database/dictionary/query/parameters.h"
#include "database/dictionary/query/query_block_api.h"
#include "database/dictionary/query/stored_query.h"
#include "database/documents/info_lib_query.h"
#include "database/sources/server_source.h"
#include "framework/base/text.h"
#include "platform/base/enum_size.h"

namespace vr {
namespace {

// BuildSQLText asks the driver registry for this library by name, and its driver turns the
// finished block into SQL.
constexpr char kInfoLibrary[] = "X2LODBC.DLL";

// What is appended to the name of a summary, by DictAggregate.
constexpr const char* kAliasEndings[] = {"", "(SUM)", "(AVG)", "(MAX)", "(MIN)", "(COUNT)"};
// addResult indexes the endings by the aggregate's number. A new aggregate without an ending stops
// the build here, instead of reading past the end of the array.
static_assert(std::size(kAliasEndings) == enumSize<DictAggregate>());

// A moment is a date with its time, which a report may read as a text. Its column's native type tells it from
// a text, and each driver has codes of its own for that.
struct MomentColumn {
  const char* driver;
  uint16_t nativeType;
};
// Driver and code count only as a pair: 12 marks a moment for XQSORA7.DLL and XQSSYB10.DLL, but
// not for XQSODBC.DLL, which has 11. A driver with two codes takes two entries.
constexpr MomentColumn kMomentColumns[] = {{"XQSIFMX.DLL", 10}, {"XQSORA7.DLL", 12},  {"XQSODBC.DLL", 11},
                                           {"XQSDB2.DLL", 11},  {"XQSSYB10.DLL", 12}, {"XQSSYB10.DLL", 13},
                                           {"XQSSQL.DLL", 61},  {"XQSSQL.DLL", 58}};

// Only a field that reads as a text can qualify. The source table and the physical field may be
// null, so both are tested before the driver and the code are compared.
bool isMomentColumn(const DictField& field) {
  const DBTableSource* table = field.GetSourceTable();
  return field.GetValueType() == FieldType::String && table && field.GetPhysicalField() &&
         std::ranges::any_of(kMomentColumns, [&](const MomentColumn& one) {
           return field.GetPhysicalField()->GetPhysFieldInfo().typeWord1 == one.nativeType &&
                  DBDriverNamesMatch(table->GetDriverName(), one.driver);
         });
}

// Compares aliases without regard to letter case. Neither side may be null here, which is why
// markUsed tests its argument first.
bool isSame(const char* a, const char* b) {
  return upperText(a) == upperText(b);
}

// The block with all that it points to.
class BlockBuilder {
 public:
  BlockBuilder(const DictStoredQuery& query, DictParameters parameters)
      : query_(query), parameters_(parameters) {}

  // The order matters. Tables come first, since results, filters, sort items and links set flags
  // on them. Pruning needs all of those flags, and finish comes last because it takes pointers
  // into vectors that earlier steps still grow or shrink. Each step appends, so a builder serves
  // for one call.
  ErrorCode Build(std::span<DictStoredField* const> results) {
    // The stored number is tested before it becomes an enum value, so that the library never gets
    // an option without a name. Conditions and sort directions are treated alike below.
    if (query_.queryOption > uint16_t(DictQueryOption::DistinctRows)) return QMSetError(error::notSupported);
    block_.option = DictQueryOption(query_.queryOption);
    addTables();
    for (const DictStoredField* field : results) addResult(*field);
    for (const DictQueryFilterItem& item : query_.filterItems)
      if (auto e = addFilter(item)) return e;
    for (const DictQuerySortItem& item : query_.sortItems)
      if (auto e = addSort(item)) return e;
    for (size_t i = 0; i < query_.GetLinkCount(); ++i)
      if (auto e = addLink(query_.GetLink(i))) return e;
    pruneTables();
    return finish();
  }
  // The block points into this builder, so whoever keeps the block must keep the builder alive
  // too.
  DictQueryBlock& GetBlock() { return block_; }

 private:
  // Keeps the string and hands out its characters. A short string holds them inside the object
  // itself, so a container that moved its strings would leave the earlier pointers dangling.
  const char* text(std::string text) { return texts_.emplace_back(std::move(text)).c_str(); }

  // The SQL of a query over a dictionary names no table with blanks. Texts in stored queries do so too.
  std::string aliasOf(const DBTableSource& table) const {
    // In a query over a dictionary, "Order Details" becomes "Order_Details". Tables, fields and
    // links all get their aliases here, so that isSame can match them with each other.
    std::string alias = table.GetTableName();
    if (query_.IsBasedOnDictionary()) std::ranges::replace(alias, ' ', '_');
    return alias;
  }
  // Both flags start at 0. They are set later on the entries of tables_ only; the copies that a
  // link holds as its two ends keep 0.
  DictQueryTable describe(const DBTableSource& table) {
    return {.path = text(table.GetLocation().GetFullPath()), .alias = text(aliasOf(table))};
  }
  // Null when the field has no source table. markUsed then flags nothing.
  const char* tableOf(const DictStoredField& field) {
    const DBTableSource* table = field.GetSourceTable();
    return table ? text(aliasOf(*table)) : nullptr;
  }
  // An expression is named by its text. A dictionary may show a column under another name, so
  // there the physical column's name goes into the SQL, or the source name when there is no
  // physical field.
  const char* nameOf(const DictStoredField& field) {
    if (const auto* expression = dynamic_cast<const DictExpressionField*>(&field))
      return text(expression->GetExpression());
    if (!query_.IsBasedOnDictionary()) return text(field.GetName());
    const DBTableField* physical = field.GetPhysicalField();
    return text(physical ? physical->GetName() : field.GetSourceName());
  }

  void addTables() {
    DBTableSourceList& sources = query_.GetCatalog().GetPhysicalTables();
    for (size_t i = 0; i < sources.GetCount(); ++i)
      if (sources.GetAt(i).IsServerSource()) tables_.push_back(describe(sources.GetAt(i)));
  }

  // `isUsedByResult` also stands for the tables of filters and sort items.
  void markUsed(const char* table) {
    // The loop does not stop at the first match, so entries that share an alias are all flagged.
    for (DictQueryTable& one : tables_)
      if (table && isSame(one.alias, table)) one.isUsedByResult = 1;
  }

  // Without a dictionary, the sum of Amount gets the alias "Amount(SUM)", while plain Amount keeps
  // a null alias. With one, a summary's alias starts from the field's own name, if it has one. An
  // expression has no table, as its text names its columns itself.
  void addResult(const DictStoredField& field) {
    const bool isExpression = dynamic_cast<const DictExpressionField*>(&field) != nullptr;
    DictQueryResult result{.aggregate = uint16_t(field.aggregate),
                           .optionWord = field.optionWord,
                           .isExpression = isExpression,
                           .name = nameOf(field),
                           .table = isExpression ? nullptr : tableOf(field)};
    // A plain column needs no alias, unless a dictionary gives it another name.
    if (isExpression || (field.aggregate == DictAggregate::None && query_.IsBasedOnDictionary()))
      result.alias = text(field.GetName());
    else if (field.aggregate != DictAggregate::None)
      result.alias =
          text((query_.IsBasedOnDictionary() && !field.GetName().empty() ? field.GetName() : result.name) +
               std::string(kAliasEndings[size_t(field.aggregate)]));
    hasExpression_ |= isExpression;
    markUsed(result.table);
    results_.push_back(result);
  }

  // Describes the field of a filter or a sort item. A missing field is an error: without it, a filter would
  // let all rows through.
  ErrorCode refer(uint32_t fieldId, const char*& table, DictQueryFieldRef& reference) {
    // Looks beyond the query's own tables, so a filter or a sort item may use a field that is not
    // among the results.
    const DictStoredField* field = query_.FindQueryField(fieldId);
    if (!field) return QMSetError(error::dictionaryIntegrityError);
    const bool isExpression = dynamic_cast<const DictExpressionField*>(field) != nullptr;
    reference = {.aggregate = uint16_t(field->aggregate),
                 .optionWord = field->optionWord,
                 .isExpression = isExpression,
                 .name = nameOf(*field)};
    hasExpression_ |= isExpression;
    // An expression leaves with a null table and the default type, String.
    if (isExpression) return 0;
    table = tableOf(*field);
    // Unknown tells the library that the text is a moment. addFilter also passes this type on when
    // it formats a parameter's value.
    reference.type = uint16_t(isMomentColumn(*field) ? FieldType::Unknown : field->GetValueType());
    markUsed(table);
    return 0;
  }

  ErrorCode addFilter(const DictQueryFilterItem& item) {
    constexpr uint16_t kUsualOption = 1;  // The meaning of any other is not known, so it is refused.
    if (item.condition > uint16_t(DictCondition::IsNotNull) || item.firstOption != kUsualOption ||
        item.secondOption != kUsualOption)
      return QMSetError(error::notSupported);
    DictQueryFilter filter{.condition = DictCondition(item.condition)};
    // This must come before the values, because formatting a parameter needs the field's type.
    if (auto e = refer(item.fieldId, filter.table, filter.field)) return e;
    std::vector<DictQueryValue>& values = values_.emplace_back();
    for (const std::string& value : item.values) {
      DictQueryValue& added = values.emplace_back();
      // With DictParameters::Keep, a placeholder goes into the block as it stands and is not
      // marked as a parameter.
      added.isParameter = parameters_ == DictParameters::Fill && IsPlaceholder(value);
      if (!added.isParameter) {
        added.text = text(value);
        continue;
      }
      DictParameterValue parameter;
      // For "{?Region}", which has 9 characters, this takes 6 from position 2: "Region".
      const std::string name = value.substr(2, value.size() - 3);  // without "{?" and "}"
      // The last argument lets the user read the name with its braces, as the filter has it.
      if (auto e = FindParameterValue(query_.GetFieldManager(), name, query_.subreportName, parameter, value))
        return e;
      added.text = text(FormatParameterValue(parameter, FieldType(filter.field.type)));
    }
    filter.valueCount = uint16_t(values.size());
    // Taken once the last value is in, since the vector may move its values while it grows.
    filter.values = values.data();
    filters_.push_back(filter);
    return 0;
  }

  ErrorCode addSort(const DictQuerySortItem& item) {
    if (item.direction > uint32_t(DictSortDirection::Descending) || item.secondWord != 0)
      return QMSetError(error::notSupported);
    DictQuerySort sort{.direction = DictSortDirection(item.direction), .secondWord = item.secondWord};
    if (auto e = refer(item.fieldId, sort.table, sort.field)) return e;
    sorts_.push_back(sort);
    return 0;
  }

  // The link is open only while its tables and fields are read. Names are copied into texts_
  // before it closes, and the checks come after Close, so that their error leaves no link open.
  ErrorCode addLink(DictLink& link) {
    if (!link.Open()) return QMSetError(error::dictionaryIntegrityError);
    const DBTableSource *from = link.GetFromPhysicalTable(), *to = link.GetToPhysicalTable();
    // Adding the second list leaves the reference to the first one valid, as a deque does not move
    // its elements when it grows at an end.
    std::vector<DictQueryFieldRef>&fromFields = references_.emplace_back(),
    &toFields = references_.emplace_back();
    for (const DictField* field : link.GetFromFieldArray())
      fromFields.push_back({.name = nameOf(dynamic_cast<const DictStoredField&>(*field)),
                            .type = uint16_t(field->GetValueType())});
    for (const DBTableField* field : link.GetToKeyFields())
      toFields.push_back({.name = text(field->GetName()), .type = uint16_t(field->GetPhysFieldInfo().type)});
    link.Close();
    // Fields pair up by position, and the block has one count for both lists, so they must be
    // equally long and not empty.
    if (!from || !to || fromFields.empty() || fromFields.size() != toFields.size())
      return QMSetError(error::dictionaryIntegrityError);
    const DictQueryLink& added = links_.emplace_back(DictQueryLink{.from = describe(*from),
                                                                   .to = describe(*to),
                                                                   .fieldCount = uint16_t(fromFields.size()),
                                                                   .fromFields = fromFields.data(),
                                                                   .toFields = toFields.data(),
                                                                   .joinType = link.GetJoinType()});
    // `added` refers into a vector, so it is used here before another link can move it.
    for (DictQueryTable& table : tables_)
      if (joins(added, table.alias)) table.isJoined = 1;
    return 0;
  }

  // ---- Tables that the result does not need. Aliases tell them apart, since a table may be there twice.

  static bool joins(const DictQueryLink& link, const char* table) {
    return isSame(link.from.alias, table) || isSame(link.to.alias, table);
  }

  enum class Follow { Forwards, BothWays };

  // Adds all tables to which links lead from the last one in the list, directly or through others.
  void follow(std::vector<const char*>& reached, Follow direction) const {
    const auto add = [&](const char* table) {
      if (std::ranges::none_of(reached, [&](const char* one) { return isSame(one, table); }))
        reached.push_back(table);
    };
    // The list serves as its own queue: what `add` appends is visited later in the same loop. From
    // A, the links A to B and B to C add B, then C. Links in a circle end, since no table is added
    // twice. Entries before the last one are not followed, which connectsUsedTables relies on.
    for (size_t next = reached.size() - 1; next < reached.size(); ++next)
      for (const DictQueryLink& link : links_) {
        if (isSame(link.from.alias, reached[next])) add(link.to.alias);
        if (direction == Follow::BothWays && isSame(link.to.alias, reached[next])) add(link.from.alias);
      }
  }

  bool isAnyUsed(std::span<const char* const> tables) const {
    return std::ranges::any_of(tables_, [&](const DictQueryTable& table) {
      return table.isUsedByResult &&
             std::ranges::any_of(tables, [&](const char* one) { return isSame(one, table.alias); });
    });
  }

  // Only the direction from a link's start to its end counts here. The list includes the table
  // itself, so the question makes sense only for one that is not used.
  bool reachesUsedTable(const char* table) const {
    std::vector<const char*> reached{table};
    follow(reached, Follow::Forwards);
    return isAnyUsed(reached);
  }

  // Whether used tables lie on several sides of this one. Without it, each row of one side would meet all
  // rows of the other.
  bool connectsUsedTables(const char* table) const {
    // The table stands first in the list and is never followed, so no walk passes through it to
    // another side. With A and C used and the links A to T and C to T, T has two used sides and
    // must stay, although it leads nowhere itself.
    std::vector<const char*> reached{table};
    size_t sides = 0;
    for (const DictQueryLink& link : links_) {
      if (!joins(link, table)) continue;
      const char* const neighbour = isSame(link.from.alias, table) ? link.to.alias : link.from.alias;
      // A neighbour that an earlier walk reached by another way belongs to that side and is not
      // counted again.
      if (std::ranges::any_of(reached, [&](const char* one) { return isSame(one, neighbour); })) continue;
      const size_t side = reached.size();
      reached.push_back(neighbour);
      follow(reached, Follow::BothWays);
      // Looks only at the tables that this side added, and counts the side once however many of
      // them are used.
      sides += isAnyUsed(std::span(reached).subspan(side));
    }
    return sides > 1;
  }

  // An expression may name any column. Otherwise, a table that is only linked still selects rows when its
  // links lead to a table that is used.
  void pruneTables() {
    if (hasExpression_) {
      for (DictQueryTable& table : tables_) table.isUsedByResult = 1;
      return;
    }
    // Candidates are chosen while all links are still there. The pointers stay valid because
    // tables_ loses entries only after the last loop.
    std::vector<DictQueryTable*> needless;
    // A nonzero keepsUnlinkedTables leaves all links in place. Tables that are neither used nor
    // joined still go at the end.
    if (query_.keepsUnlinkedTables == 0)
      for (DictQueryTable& table : tables_)
        if (!table.isUsedByResult && table.isJoined && !reachesUsedTable(table.alias))
          needless.push_back(&table);
    // Each removal thins the links that the next check sees. With only A used and the links A to B
    // and B to C, B has one used side, so it goes with both links; C then has none left and goes
    // too.
    for (DictQueryTable* table : needless) {
      if (connectsUsedTables(table->alias)) continue;
      table->isJoined = 0;
      std::erase_if(links_, [&](const DictQueryLink& link) { return joins(link, table->alias); });
    }
    std::erase_if(tables_,
                  [](const DictQueryTable& table) { return !table.isUsedByResult && !table.isJoined; });
  }

  ErrorCode finish() {
    // The block counts in 16 bits, so 65536 entries would be stored as 0. The longest list decides
    // for all.
    const size_t most =
        std::max({tables_.size(), results_.size(), filters_.size(), sorts_.size(), links_.size()});
    if (most > UINT16_MAX) return QMSetError(error::notSupported);
    block_.tableCount = uint16_t(tables_.size());
    block_.tables = tables_.data();
    block_.resultCount = uint16_t(results_.size());
    block_.results = results_.data();
    block_.filterCount = uint16_t(filters_.size());
    block_.filters = filters_.data();
    block_.sortCount = uint16_t(sorts_.size());
    block_.sorts = sorts_.data();
    block_.linkCount = uint16_t(links_.size());
    block_.links = links_.data();
    return 0;
  }

  const DictStoredQuery& query_;
  const DictParameters parameters_;
  DictQueryBlock block_;
  bool hasExpression_ = false;
  std::vector<DictQueryTable> tables_;
  std::vector<DictQueryResult> results_;
  std::vector<DictQueryFilter> filters_;
  std::vector<DictQuerySort> sorts_;
  std::vector<DictQueryLink> links_;
  // The blocks above point into these. A deque never moves what it holds.
  std::deque<std::string> texts_;
  std::deque<std::vector<DictQueryValue>> values_;
  std::deque<std::vector<DictQueryFieldRef>> references_;
};

}  // namespace

// The pointers are used after their tables are closed again. A table that does not open adds no
// fields and causes no error.
std::vector<DictStoredField*> DictStoredQuery::ownFields() const {
  std::vector<DictStoredField*> fields;
  for (const auto& table : tables_) {
    if (!table->Open()) continue;
    for (size_t i = 0; i < table->GetFieldCount(); ++i) fields.push_back(&table->GetStoredField(i));
    table->Close();
  }
  return fields;
}

// Parameters are always filled in for a run. On an error, `block` keeps what it had.
ErrorCode DictStoredQuery::BuildQueryBlock(std::shared_ptr<const DictQueryBlock>& block) {
  return guarded([&]() -> ErrorCode {
    const auto built = std::make_shared<BlockBuilder>(*this, DictParameters::Fill);
    if (auto e = built->Build(ownFields())) return e;
    built->GetBlock().isRun = 1;
    // This pointer shares ownership of the builder but points at its block, so the texts and lists
    // live until the last user lets the block go.
    block = std::shared_ptr<const DictQueryBlock>(built, &built->GetBlock());
    return 0;
  });
}

// Here the builder lives only for this call, and isRun stays 0, since just the text is wanted. The
// caller chooses the result fields and whether placeholders stay.
ErrorCode DictStoredQuery::BuildSQLText(std::span<DictStoredField* const> fields, DictParameters parameters,
                                        std::string& text) {
  return guarded([&]() -> ErrorCode {
    BlockBuilder built(*this, parameters);
    if (auto e = built.Build(fields)) return e;
    std::shared_ptr<InfoLibDriver> library;
    if (auto e = DBRegistry().GetDriver(kInfoLibrary, library)) return e;
    // The library gets one connection, for a query runs on one server: that of the first table there.
    for (DBTableSource* table : CollectTables()) {
      auto* server = dynamic_cast<DBServerTableSource*>(table);
      if (!server) continue;
      // The connection points at this local copy of the options, so it must outlast the calls
      // below.
      auto options = InfoLibQuery::kQueryOptions;
      SQLConnectInfo connection{.options = options.data()};
      // Asking for the text with its placeholders never logs on: the error goes back to the
      // caller. Otherwise a failure leads to one log-on and a second attempt.
      if (auto e = server->FetchConnectInfo(connection)) {
        if (parameters == DictParameters::Keep) return e;
        if (auto e = server->LogOnSession()) return e;
        if (auto e = server->FetchConnectInfo(connection)) return e;
      }
      return library->BuildSQLQuery(connection, built.GetBlock(), text);
    }
    // Reached when none of the tables is on a server, so there is no connection to build the text
    // for.
    return QMSetError(error::serverNotOpened);
  });
}

}  // namespace vr
