// PostgreSQL takes texts for equal when their lower case is, and does not order them as a report does.
#pragma once
#include "plugins/database/common/sql/dialect.h"

namespace vr::sql {

// The collations know the cases of all letters, one as the user's region has them. When that is empty, texts
// are not compared. Patterns with wildcards mean the same in all regions, and have a collation of their own.
std::unique_ptr<Dialect> postgresDialect(Connection&, LetterCase, const std::string& collation,
                                         const std::string& collationOfPatterns);

}  // namespace vr::sql
