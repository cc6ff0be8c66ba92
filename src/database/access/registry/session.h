// A connection to a server. It belongs to the thread that logged on. Of its password it keeps only a mark by
// which it knows it again, unless the user has corrected it.
//
// The registry holds each open session, and so does every read that uses it. A session that leaves the
// registry while a read goes on is logged off when that read lets go of it.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "database/access/registry/server_log_on.h"
#include "database/access/registry/session_handle.h"
#include "database/drivers/sql_driver.h"

namespace vr {

struct DBCorrectedLogOn;

// A mark by which a password is known again where it need not be kept.
size_t DBPasswordMark(const std::string& password);

struct DBSession {
  // A session of the calling thread that is not logged on yet. Its state holds the texts.
  DBSession(std::shared_ptr<PhysSQLDriver>, const DBLogOnTexts&);
  ~DBSession();
  DBSession(const DBSession&) = delete;

  // Logs on with the state and the connect buffer. The driver may change both, and the password.
  ErrorCode LogOn(SQLLogOnRequest&);
  // Logs on with what only the driver understands.
  ErrorCode LogOnWithPrivateInfo(void* privateInfo);
  // After a failure the session is still logged on.
  ErrorCode LogOff();
  // Whether it serves who brings this password: the one that has opened it, or none.
  bool Admits(const std::string& password) const;
  // Whether it was opened with another password than this one, and so may be unable to connect again.
  bool HasOtherPassword(const std::string& password) const;
  // Whether its data source has been changed since the log-on, and may lead elsewhere now. Nobody else reads
  // through such a session.
  bool IsOutdated() const;
  // Whether somebody relies on it who cannot log on anew. Then it is only set aside while its server is away.
  bool IsReliedOn() const { return keep || lent; }

  const std::shared_ptr<PhysSQLDriver> driver;
  const uint32_t threadId;
  SQLServerLogOnBlock state;                      // what the driver's entries get
  SQLSession connection = {};                     // the driver's value for it
  DBLogOnTexts logOn;                             // the texts of the state as the log-on left them
  std::shared_ptr<DBGlobalBuffer> connectBuffer;  // may be null
  DBSessionHandle handle = kNoSession;            // given by the registry
  bool keep = false;  // A client logged on by itself: the session outlives the reports that use it.
  bool lent = false;  // A table was added to it without a password, and relies on it while its report lives.
  bool standsIn = false;  // Who names no host could not log on without a password, and shares it.
  std::vector<std::shared_ptr<const DBCorrectedLogOn>> corrections;  // See corrected_log_on.h.

 private:
  ErrorCode finishLogOn(ErrorCode result);
  bool loggedOn_ = false;
  std::optional<std::string> dataSource_;  // what the log-on took from its data source
  std::optional<size_t> passwordMark_;
};

// A log-on with its connect text, which may name the database and the user, or lead to another host.
struct DBConnectionTexts {
  const DBLogOnTexts& logOn;
  const DBGlobalBuffer* connectBuffer;  // may be null
};
// Whether `open` leads to the host and database that `wanted` asks for, however encrypted.
bool DBLeadsThere(const DBConnectionTexts& open, const DBConnectionTexts& wanted, DBLogOnMatch);
// Whether it also encrypts as much, or more.
bool DBConnectionServes(const DBConnectionTexts& open, const DBConnectionTexts& wanted, DBLogOnMatch);
// Whether each of them serves whoever asks for the other.
bool DBSameConnection(const DBConnectionTexts&, const DBConnectionTexts&, DBLogOnMatch);
// Whether both buffers are there and hold the same bytes, apart from passwords.
bool DBSameConnectText(const DBGlobalBuffer*, const DBGlobalBuffer*);
// The buffer as a report stores it.
DBGlobalBuffer DBWithoutPassword(DBGlobalBuffer);

}  // namespace vr
