// A log-on that the user has corrected in the driver's dialog. Whoever brings the same again, such as the
// subreports of a report, gets the corrected one for its own record, and nobody is asked twice.
//
// All threads know the correction until the report is closed or logged on otherwise, and while a session is
// open to which it has led. The corrected password is in memory only as long.
#pragma once
#include <memory>
#include <string>

#include "database/access/registry/session.h"

namespace vr {

struct DBCorrectedLogOn {
  std::string driverName;
  DBLogOnTexts given;                                  // what the report brought
  size_t givenPasswordMark = 0;                        // See DBPasswordMark.
  std::shared_ptr<DBGlobalBuffer> givenConnectBuffer;  // may be null
  DBServerLogOn right;                                 // what the user has made of it
  std::shared_ptr<DBGlobalBuffer> connectBuffer;       // that of the corrected log-on; may be null
};

// Makes a correction known for as long as somebody keeps it.
void DBNoteCorrectedLogOn(const std::shared_ptr<const DBCorrectedLogOn>&);
// The newest one for the same driver, server, database, user, password and connect text; null when there is
// none.
std::shared_ptr<const DBCorrectedLogOn> DBFindCorrectedLogOn(std::string_view driverName,
                                                             const DBServerLogOn&,
                                                             const DBGlobalBuffer* connectBuffer);

}  // namespace vr
