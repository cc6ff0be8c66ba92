/*
 * Fills a test database and queries it through the back end's command line program. Whether
 * postgres_ is set decides between the two.
 */
#include "support/sample_database.h"

namespace vr {

SampleDatabase::SampleDatabase(BackEnd backEnd, const std::string& statements) {
  if (backEnd == BackEnd::Postgres) {
    server_ = "Source " + postgres_.emplace().name();
    postgres_->registerDataSource(server_);
  } else {
    server_ = folder_ / "sample.db";
  }
  execute(statements);
}

void SampleDatabase::execute(const std::string& statements) const {
  if (postgres_)
    postgres_->execute(statements);
  else
    outputOf({"sqlite3", "-bail", server_, "PRAGMA synchronous = OFF;" + statements});  // It need not last.
}

TextRows SampleDatabase::query(const std::string& select) const {
  if (postgres_) return postgres_->query(select);
  // With -ascii, control characters separate columns and rows, so commas, bars and line breaks in
  // values do no harm.
  return splitRows(outputOf({"sqlite3", "-ascii", "-noheader", server_, select}));
}

}  // namespace vr
