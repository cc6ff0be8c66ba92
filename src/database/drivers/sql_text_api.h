// The text of a query, as the engine and its SQL drivers both put it together.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "database/drivers/sql_blocks_api.h"

namespace vr {

// What the user wrote around the generated body of each clause, or in its place.
struct SQLUserParts {
  struct Clause {
    bool replaced = false;
    std::string before, after;

    bool IsEdited() const { return *this != Clause(); }
    bool operator==(const Clause&) const = default;
  };
  Clause from, where, groupBy, orderBy;
  bool operator==(const SQLUserParts&) const = default;
};

// The statement without the user's parts. Each keyword brings its blanks.
struct SQLGeneratedParts {
  struct Clause {
    std::string keyword, body;
  };
  bool structured = false;  // The driver is of version 1.10 or later. An older one gives only the full text.
  std::string select, afterSelect;
  Clause from, where, groupBy, orderBy;
  std::string fullText;  // When it is not empty, it stands for all the others.
  SQLOmissions omitted;
};

// The whole statement. A clause without any text is left out. Where the body that the user wrote around has
// gone, the user's texts still make a valid clause.
std::string SQLComposeText(const SQLGeneratedParts&, const SQLUserParts&);

enum class SQLTextRole : uint8_t { Code, Quoted, Comment };
// The role of each byte. Texts and names in '', E'', $tag$, "", `` or [] are quoted, together with these
// signs; but not what stands in the brackets of an array.
std::vector<SQLTextRole> SQLRolesOf(std::string_view text);
bool SQLContinuesName(char);  // Whether it can stand within a name that is not quoted.

}  // namespace vr
