// Writes a query file over tables of a server, record by record.
//
//   QueryMaker query;
//   query.addTable("orders", sqliteLogOn(path));
//   query.columns = {{"orders.customer"}, {"orders.amount", kSum}};
//   query.filters = {{"orders.id", kGreater, {"10"}}};
//   query.write();
#pragma once
#include <map>

#include "database/dictionary/catalog.h"
#include "platform/base/text.h"
#include "platform/ole/byte_reader.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/test_catalog.h"

namespace vr {

class QueryMaker {
 public:
  // On the server it has the alias as its name, unless another one is given.
  void addTable(const std::string& alias, const DBServerLogOn&, const std::string& nameOnServer = "");

  // A field is "table.field", or the name of an expression.
  struct Column {
    std::string field;
    uint16_t aggregate = 0;
  };
  struct Filter {
    std::string field;
    uint16_t condition = 0;
    std::vector<std::string> values;
  };
  struct Sort {
    std::string field;
    uint32_t direction = 0;
  };
  struct Parameter {
    std::string name;
    FieldType type;
    std::string defaultBytes;
  };
  std::vector<Column> columns;  // Columns of one table follow each other.
  std::vector<Filter> filters;
  std::vector<Sort> sorts;
  std::vector<TestLink> links;
  std::vector<std::pair<std::string, std::string>> expressions;  // Their names and texts.
  std::vector<Parameter> parameters;
  uint16_t option = 0;
  std::string sqlText;
  std::optional<DBServerLogOn> ownLogOn;
  std::map<uint16_t, std::string> dataFiles;  // By their tags.
  std::string dictionary;                     // The path of that on which it is based.

  static constexpr uint32_t kQueryId = 500;
  std::string records();
  void write();
  std::shared_ptr<DictStoredCatalog> open();  // Throws what that answers.

  TestFolder folder;
  std::string path = folder / "shop.qry";

 private:
  template <class... Values>
  void add(uint16_t tag, Values... values) {
    std::string data;
    (append(data, values), ...);
    appendNumber(bytes_, tag);
    appendNumber(bytes_, uint16_t(data.size()));
    bytes_ += data;
  }
  template <class T>
  static void append(std::string& data, T value) {
    appendNumber(data, value);
  }
  static void append(std::string& data, std::string text) { data += toCodePage(text) + '\0'; }
  DBTableField& physical(const std::string& field);
  uint32_t idOf(const std::string& field);
  void addMasterView();
  void addOwnTables();
  void addLink(const TestLink&);

  std::shared_ptr<DictStoredCatalog> described_ = emptyCatalog();  // It has the physical tables.
  std::string bytes_;
};

}  // namespace vr
