// An xBase table and its indexes as the engine describes them.
#pragma once
#include "database/drivers/description_api.h"
#include "plugins/database/common/xbase/index_file.h"
#include "plugins/database/common/xbase/table.h"

namespace vr::xbase {

// `timestamps` is the type that T columns get: DateTime, Date or String. The driver words of a field hold the
// width and the decimals of its column.
TableDescription descriptionOf(const Table&, FieldType timestamps = FieldType::DateTime);

// One index for each field of the description, in its order.
TableIndexes columnIndexesOf(const TableDescription&);
// The indexes of columnIndexesOf, and behind them the keys of the .mdx beside the table, if that can be read.
TableIndexes indexesOf(const Table&, const TableDescription&);

// Adds the keys of an index file that are fields of the description, joined by "+". The file's name is empty
// for the table's own .mdx.
void addIndexKeys(TableIndexes&, const Table&, const TableDescription&, const std::vector<IndexKey>&,
                  const std::string& fileName);

}  // namespace vr::xbase
