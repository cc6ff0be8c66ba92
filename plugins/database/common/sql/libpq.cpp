// The functions of libpq that our drivers call. The library itself is loaded with the first call: it brings
// twenty others, for which all who only read SQLite files would have to wait. So our drivers are not linked
// with libpq, and a function that is missing here ends the build.
#include <dlfcn.h>
#include <libpq-fe.h>

#include "plugins/database/common/cells/failure.h"

namespace vr::sql {
namespace {

// F is the type of the function itself, such as int(const PGconn*), and the answer is a pointer to
// it. The cast cannot be checked, so F has to come from the declaration in libpq-fe.h, as VR_LIBPQ
// sees to with decltype.
template <class F>
F* libpqEntry(const char* name) {
  // A static in a template exists once for each F, so functions of one type share this handle, and
  // another type calls dlopen again. That only yields the same library once more. RTLD_LOCAL keeps
  // its names from being offered to libraries loaded later, and RTLD_NODELETE keeps its code in
  // memory, on which the stored entries rely.
  static void* const library = dlopen("libpq.so.5", RTLD_LAZY | RTLD_LOCAL | RTLD_NODELETE);
  // The search starts from the handle, not from the whole program, where the functions defined
  // below bear the same names.
  if (void* const found = library ? dlsym(library, name) : nullptr) return reinterpret_cast<F*>(found);
  throw cells::Failure(DriverCode::ServerNotOpened, dlerror());
}

}  // namespace
}  // namespace vr::sql

// Defines a function under libpq's own name, so callers use libpq-fe.h as usual. For PQsocket,
// `entry` is set by libpqEntry<int(const PGconn*)>("PQsocket") in the first call, and later calls
// go straight through the pointer. If libpqEntry throws, `entry` stays unset and the next call
// tries again; so any of these functions may throw Failure, which libpq's own do not.  The
// parameters stand in brackets to pass as one macro argument, and their names follow again in the
// same order. It must be used outside any namespace, to match the header's declarations.
#define VR_LIBPQ(Result, name, parameters, ...)                            \
  Result name parameters {                                                 \
    static auto* const entry = vr::sql::libpqEntry<decltype(name)>(#name); \
    return entry(__VA_ARGS__);                                             \
  }

// ---- Connections
VR_LIBPQ(PGconn*, PQconnectStartParams, (const char* const* keys, const char* const* values, int expand),
         keys, values, expand)
VR_LIBPQ(PostgresPollingStatusType, PQconnectPoll, (PGconn * c), c)
VR_LIBPQ(int, PQconnectionNeedsPassword, (const PGconn* c), c)
VR_LIBPQ(ConnStatusType, PQstatus, (const PGconn* c), c)
VR_LIBPQ(PGTransactionStatusType, PQtransactionStatus, (const PGconn* c), c)
VR_LIBPQ(const char*, PQparameterStatus, (const PGconn* c, const char* name), c, name)
VR_LIBPQ(char*, PQerrorMessage, (const PGconn* c), c)
VR_LIBPQ(PGVerbosity, PQsetErrorVerbosity, (PGconn * c, PGVerbosity v), c, v)
VR_LIBPQ(PQnoticeProcessor, PQsetNoticeProcessor, (PGconn * c, PQnoticeProcessor p, void* argument), c, p,
         argument)
VR_LIBPQ(int, PQsocket, (const PGconn* c), c)
VR_LIBPQ(int, PQserverVersion, (const PGconn* c), c)
VR_LIBPQ(int, PQbackendPID, (const PGconn* c), c)
VR_LIBPQ(void, PQfinish, (PGconn * c), c)
VR_LIBPQ(PGcancel*, PQgetCancel, (PGconn * c), c)
VR_LIBPQ(int, PQcancel, (PGcancel * request, char* reason, int size), request, reason, size)
VR_LIBPQ(void, PQfreeCancel, (PGcancel * request), request)

// ---- Statements
VR_LIBPQ(PGresult*, PQexec, (PGconn * c, const char* text), c, text)
VR_LIBPQ(PGresult*, PQexecParams,
         (PGconn * c, const char* text, int count, const Oid* types, const char* const* values,
          const int* lengths, const int* formats, int answer),
         c, text, count, types, values, lengths, formats, answer)
VR_LIBPQ(int, PQsendQuery, (PGconn * c, const char* text), c, text)
VR_LIBPQ(int, PQsendQueryParams,
         (PGconn * c, const char* text, int count, const Oid* types, const char* const* values,
          const int* lengths, const int* formats, int answer),
         c, text, count, types, values, lengths, formats, answer)
VR_LIBPQ(int, PQsetSingleRowMode, (PGconn * c), c)
VR_LIBPQ(int, PQconsumeInput, (PGconn * c), c)
VR_LIBPQ(int, PQisBusy, (PGconn * c), c)
VR_LIBPQ(PGresult*, PQgetResult, (PGconn * c), c)
VR_LIBPQ(PGresult*, PQprepare, (PGconn * c, const char* name, const char* text, int count, const Oid* types),
         c, name, text, count, types)
VR_LIBPQ(int, PQsendPrepare, (PGconn * c, const char* name, const char* text, int count, const Oid* types), c,
         name, text, count, types)
VR_LIBPQ(PGresult*, PQexecPrepared,
         (PGconn * c, const char* name, int count, const char* const* values, const int* lengths,
          const int* formats, int answer),
         c, name, count, values, lengths, formats, answer)
VR_LIBPQ(PGresult*, PQdescribePrepared, (PGconn * c, const char* name), c, name)
VR_LIBPQ(char*, PQescapeLiteral, (PGconn * c, const char* text, size_t length), c, text, length)
VR_LIBPQ(void, PQfreemem, (void* text), text)

// ---- What they answer
VR_LIBPQ(ExecStatusType, PQresultStatus, (const PGresult* r), r)
VR_LIBPQ(char*, PQresultErrorField, (const PGresult* r, int field), r, field)
VR_LIBPQ(size_t, PQresultMemorySize, (const PGresult* r), r)
VR_LIBPQ(int, PQntuples, (const PGresult* r), r)
VR_LIBPQ(int, PQnfields, (const PGresult* r), r)
VR_LIBPQ(int, PQnparams, (const PGresult* r), r)
VR_LIBPQ(char*, PQfname, (const PGresult* r, int column), r, column)
VR_LIBPQ(Oid, PQftype, (const PGresult* r, int column), r, column)
VR_LIBPQ(int, PQfmod, (const PGresult* r, int column), r, column)
VR_LIBPQ(int, PQgetisnull, (const PGresult* r, int row, int column), r, row, column)
VR_LIBPQ(int, PQgetlength, (const PGresult* r, int row, int column), r, row, column)
VR_LIBPQ(char*, PQgetvalue, (const PGresult* r, int row, int column), r, row, column)
VR_LIBPQ(void, PQclear, (PGresult * r), r)
