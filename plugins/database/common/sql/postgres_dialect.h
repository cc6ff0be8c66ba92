// PostgreSQL takes texts for equal when their lower case is, and does not order them as a report does.
#pragma once
#include "plugins/database/common/sql/dialect.h"

namespace vr::sql {

// `unicodeCollation` names one that knows the cases of all letters. When it is empty, texts are not compared.
std::unique_ptr<Dialect> postgresDialect(Connection&, LetterCase, const std::string& unicodeCollation);

}  // namespace vr::sql
