#include "support/postgres_server.h"

#include <grp.h>
#include <netinet/in.h>
#include <pwd.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "platform/system/registry.h"
#include "support/folder.h"

namespace vr {
namespace {

// The keeper makes a cluster and runs its server until its standard input ends, which happens when our
// program ends, even by a signal. Its arguments are the folder of the server's programs, an empty folder for
// the cluster, the port, the user and the password.
constexpr char kPostgresKeeper[] = R"sh(
  cd "$2" || exit
  exec >log 2>&1
  echo "$5" >password
  "$1/initdb" -D data -U "$4" --pwfile=password -A scram-sha-256 -E UTF8 --locale=C.UTF-8 --no-sync \
    --wal-segsize=1 || exit
  "$1/postgres" -D data -h 127.0.0.1 -p "$3" -k "" -F -c full_page_writes=off -c wal_level=minimal \
    -c max_wal_senders=0 -c max_wal_size=1GB -c autovacuum=off -c jit=off -c timezone=UTC \
    -c dynamic_shared_memory_type=mmap &
  server=$!
  exec 3<&0
  (read -r _ <&3; kill -QUIT $server && : >unwanted) &
  wait $server
  if [ -e unwanted ]; then rm -rf "$2"; fi
)sh";

// Debian keeps the programs of each version in a folder of their own. This is that of the newest.
std::string postgresProgramFolder() {
  const std::filesystem::path versions = "/usr/lib/postgresql";
  int newest = 0;
  std::error_code missing;
  for (const auto& version : std::filesystem::directory_iterator(versions, missing))
    if (std::filesystem::exists(version.path() / "bin/initdb"))
      newest = std::max(newest, std::atoi(version.path().filename().c_str()));
  if (!newest) throw std::runtime_error("PostgreSQL is not installed: run tools/packages test");
  return versions / std::to_string(newest) / "bin";
}

// Holds a free port, so that the system gives it to nobody else. The server can still bind it, because both
// sockets allow that and this one never listens.
class ReservedPort {
 public:
  ReservedPort() : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    const int yes = 1;
    if (bind(socket_, reinterpret_cast<sockaddr*>(&address), size) ||
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size) ||
        setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes))
      throw std::runtime_error("no free port for PostgreSQL");
    number_ = ntohs(address.sin_port);
  }
  ~ReservedPort() { close(socket_); }
  uint16_t number() const { return number_; }

 private:
  int socket_;
  uint16_t number_;
};

class PostgresServer {
 public:
  PostgresServer() {
    const ReservedPort reserved;
    port = reserved.number();
    startKeeper();
    waitUntilReady();
  }
  ~PostgresServer() {
    // Forked children may hold copies of our end, so it is not enough to close it.
    shutdown(lifeline_, SHUT_RDWR);
    close(lifeline_);
    waitpid(keeper_, nullptr, 0);
  }

  const std::string programs = postgresProgramFolder();
  uint16_t port = 0;

 private:
  void startKeeper() {
    // The server refuses to run as root.
    const passwd* account = geteuid() == 0 ? getpwnam("nobody") : nullptr;
    if (account && chown(folder_.path.c_str(), account->pw_uid, account->pw_gid))
      throw std::runtime_error("cannot give " + folder_.path + " to the user nobody");
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends)) throw std::runtime_error("no socket pair");
    const std::string portText = std::to_string(port);

    keeper_ = fork();
    if (keeper_ == 0) {
      setsid();  // Ctrl+C must not end the keeper before it has tidied up.
      dup2(ends[0], STDIN_FILENO);
      closefrom(STDERR_FILENO + 1);
      if (account && (setgroups(0, nullptr) || setgid(account->pw_gid) || setuid(account->pw_uid)))
        _exit(126);
      execl("/bin/sh", "sh", "-c", kPostgresKeeper, "keeper", programs.c_str(), folder_.path.c_str(),
            portText.c_str(), kPostgresUser, kPostgresPassword, nullptr);
      _exit(127);
    }
    close(ends[0]);
    lifeline_ = ends[1];
    if (keeper_ < 0) throw std::runtime_error("cannot start PostgreSQL");
  }

  void waitUntilReady() {
    const std::string status = folder_ / "data/postmaster.pid";
    for (;; std::this_thread::sleep_for(std::chrono::milliseconds(10))) {
      if (textOrNothing(status).find("\nready") != std::string::npos) return;
      if (waitpid(keeper_, nullptr, WNOHANG) != 0) {
        close(lifeline_);
        throw std::runtime_error("PostgreSQL did not start: " + textOrNothing(folder_ / "log"));
      }
    }
  }

  static std::string textOrNothing(const std::string& path) {
    try {
      return readFile(path);
    } catch (const std::exception&) {
      return {};
    }
  }

  TestFolder folder_;
  pid_t keeper_ = -1;
  int lifeline_ = -1;
};

const PostgresServer& postgresServer() {
  static const PostgresServer server;
  return server;
}

std::string postgresConnectionText(const std::string& database) {
  return "dbname=" + database + " host=" + kPostgresHost + " port=" + std::to_string(postgresPort()) +
         " user=" + kPostgresUser + " password=" + kPostgresPassword +
         " client_encoding=UTF8 options=--client_min_messages=error";
}

std::string runPsql(const std::string& database, const std::string& statements) {
  return outputOf({postgresServer().programs + "/psql", "--no-psqlrc", "--quiet", "--no-align",
                   "--tuples-only", "--field-separator=\x1f", "--record-separator-zero",
                   "--command=" + statements, postgresConnectionText(database)});
}

}  // namespace

uint16_t postgresPort() {
  return postgresServer().port;
}

PostgresDatabase::PostgresDatabase() {
  static std::atomic<int> count = 0;
  name_ = "test" + std::to_string(++count);
  runPsql("postgres", "CREATE DATABASE " + name_);
}

std::string PostgresDatabase::connectionText() const {
  return postgresConnectionText(name_);
}

void PostgresDatabase::execute(const std::string& statements) const {
  runPsql(name_, statements);
}

std::vector<std::vector<std::string>> PostgresDatabase::query(const std::string& select) const {
  return splitRows(runPsql(name_, select));
}

void PostgresDatabase::registerDataSource(const std::string& dataSource) const {
  const std::string key = "Software\\ODBC\\ODBC.INI\\" + dataSource;
  RegistryChange change(HKEY_CURRENT_USER);
  change.removeKey(key);
  change.set(key, "Driver", std::string("PostgreSQL"));
  change.set(key, "Server", std::string(kPostgresHost));
  change.set(key, "Port", std::to_string(postgresPort()));
  change.set(key, "Database", name_);
  change.commit();
}

void PostgresDatabase::killConnections() const {
  runPsql("postgres",
          "SELECT pg_terminate_backend(pid, 30000) FROM pg_stat_activity WHERE datname = '" + name_ + "'");
}

void PostgresDatabase::setAway(bool isAway) const {
  runPsql("postgres", "ALTER DATABASE " + name_ + " ALLOW_CONNECTIONS " + (isAway ? "false" : "true"));
  if (isAway) killConnections();
}

}  // namespace vr
