// The stream in which a report keeps its tables, links and database options. stored_records.h has the format.
// No password is ever written.
#pragma once
#include <span>

#include "database/access/opened_database.h"
#include "framework/files/tlv_file.h"

namespace vr {

inline constexpr std::string_view kDatabaseStreamName = "Database (TLV)";

// Writes the newest version, and stops at the first failure. A record that cannot be written or is too long
// answers error::notSupported with the reason as its cause.
ErrorCode DBDefWriteStream(const DBOpenedDatabase&, QMTLVFile&);

// Makes a database of the stream, without logging on anywhere and whether or not its drivers are installed.
// `reportPath` may be empty. After a failure the database is null, and the answer is
//
//   error::notSupported               a record is damaged or missing
//   error::dictionaryIntegrityError   a newer version, which is shown when the options allow messages, or a
//                                     link or an index on what is not there
//   error::databaseFileNotFound       a dictionary that neither opens nor has left its fields in the stream
//
// For a subreport, `around` has the tables of the main report and then those of its other subreports.
ErrorCode DBDefReadStream(QMTLVFile&, std::string_view reportPath, std::unique_ptr<DBOpenedDatabase>&,
                          std::span<DBConnectionRecord* const> around = {});

}  // namespace vr
