// A mail server on this machine that takes messages into its folders over IMAP. It ends with this object.
#pragma once
#include <cstdint>
#include <cstdio>
#include <string>

#include "support/folder.h"

// The user "ann@example.com" has the password `open "sesame"\`, and the folders "Reports/Łódź", "Full", which
// accepts nothing, and "Lost", where the connection breaks.
class MailServer {
 public:
  enum Encryption { Plain, WithUnknownCertificate };
  explicit MailServer(Encryption = Plain);
  ~MailServer();
  MailServer(const MailServer&) = delete;

  std::string port() const;
  std::string heard() const;  // all commands, without their tags
  // The file of the last message; there is none before the first.
  std::string message() const { return folder_ / "message"; }

 private:
  const TestFolder folder_;
  FILE* server_;
};
