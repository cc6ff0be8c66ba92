// A catalogue of xBase tables is a text file in UTF-8:
//
//   [xBase tables]
//   Orders = orders.dbf
//   Old customers = archive/customers.dbf
//
// Each path leads from the folder of the catalogue to a table, which reports know by the name before it. The
// order counts; empty lines do not.
#pragma once
#include <vector>

#include "plugins/database/common/xbase/source_file.h"

namespace vr::xbase {

struct ListedTable {
  std::string name, path;
};

// Answers nothing for a file that does not begin with the first line. One that goes on otherwise, or has no
// table, two of one name or more than a driver can count, is damaged.
std::optional<std::vector<ListedTable>> readCatalogue(SourceFile&);

}  // namespace vr::xbase
