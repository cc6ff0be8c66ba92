// The driver for SQLite and PostgreSQL.
#include "plugins/database/common/sql_driver/data_source_part.h"

const vr::sql::DriverPart& vr::sql::driverPart() {
  static const DataSourcePart part(/*typePrefix=*/"ODBC - ");
  return part;
}
