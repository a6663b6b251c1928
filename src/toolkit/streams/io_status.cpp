/*
 * Translates Windows error numbers into statuses, and statuses into texts. The lookups fetch the
 * last error themselves and search a table of pairs; the number they find is also the index of the
 * text. They build on each other: the socket and the extended lookup fall back on the system
 * table, which falls back on Trap. Later system calls can replace the last error, so a lookup has
 * to follow the failed operation directly.
 */
#include "toolkit/streams/io_status.h"

#include <iterator>
#include <span>

#include "platform/win/error.h"

namespace {

// The texts for btk_io_status_text. The index is the number of the status.
constexpr const char* kTexts[] = {
    "Internal Error (0)",
    "Success",
    "No Change",
    "End of File",
    "Internal Error (Trap)",
    "Entry Does Not Exist",
    "IO Error",
    "Entry Already Exists",
    "Access Denied",
    "Quota Exhausted",
    "Symbolic link loop",
    "Path/Name Too Long",
    "Disk Full",
    "Read-Only File System",
    "Entry Is Not a Directory",
    "Fork Failed",
    "Internal Error (Invalid Arg)",
    "Internal Error (Invalid Ptr)",
    "Too Many Processes or Open Files",
    "Too Many Open Files",
    "Out of Memory",
    "Internal Error (Bad Descriptor)",
    "Signal Issued",
    "Record Locked",
    "Dead Lock",
    "NFS File System",
    "No Lock",
    "Too Big File",
    "Is a Pipe",
    "Root Directory Has No Parent",
    "Not Owner",
    "Text is Busy",
    "File is Busy",
    "Directory Is Not Empty",
    "Cannot Find the Path Specified",
    "Different File Systems",
    "o/iPipeStream is already attached to pipe",
    "Pipe was not created",
    "Thread was not created",
    "Could not start a process",
    "Could not set I/O",
    nullptr,
    nullptr,
    "Command is unknown",
    "Need to Hop to multiple remote machines",
    "Connection to remote machine for file no longer exists",
    "Server cannot continue",
    "Not implemented",
    "No connection to remote host established",
    "Unknown IO control mode passed",
    "Too large to store in buffer",
    "No Thread is found to cancel",
    "Not Socket",
    "A stale NFS file handle exists",
    "The address is already in use",
    "Socket Connection Timeout",
    "Server Exited before Connection",
    "Unable to decipher Command",
    "Can not Open file for reading",
    "Can not Open file for writting",
    "Can not Write in Random mode",
    "Can not Read in Random mode",
    "Can not Seek in Random mode",
    "Can not Get File Position in Random mode",
    "Open File (Random) operation failed",
    "No Stream resource or sream buffer deadlock",
    "Socket is not a SOCK_STREAM",
    "Winsock is not initialized",
    "Network is down",
    "Socket is not connected or reset or some other failure",
};

// `error` is unsigned because codes such as 0x80070005 don't fit into int32_t and wouldn't compile
// in these braces. `status` is a plain number, since most statuses have no name in btkIOStatus.
struct Translation {
  uint32_t error;
  int32_t status;
};

// Several errors can share a status: 80 and 183 both become 7, "Entry Already Exists". If an error
// were listed twice, the first entry would win. A new status number needs a text at the same index
// in kTexts.
constexpr Translation kSystemErrors[] = {
    {38, 3},          {2, 5},           {1751, 5},        {1761, 5},        {995, 6},
    {996, 6},         {997, 6},         {1016, 6},        {1117, 6},        {0x80028CA2, 6},
    {80, 7},          {183, 7},         {1760, 7},        {5, 8},           {12, 8},
    {65, 8},          {994, 8},         {0x80030005, 8},  {0x80070005, 8},  {1816, 9},
    {111, 11},        {154, 11},        {206, 11},        {1382, 11},       {1743, 11},
    {39, 12},         {112, 12},        {0x80030070, 12}, {19, 13},         {0x80030013, 13},
    {267, 14},        {87, 16},         {160, 16},        {0x80020007, 16}, {0x80070057, 16},
    {6, 17},          {9, 17},          {13, 17},         {114, 17},        {0x80004003, 17},
    {0x80030009, 17}, {0x80080009, 17}, {36, 19},         {0x80030004, 19}, {1344, 20},
    {0x80004008, 20}, {0x80030008, 20}, {0x8007000E, 20}, {1338, 21},       {1361, 21},
    {162, 22},        {10004, 22},      {33, 23},         {108, 23},        {212, 23},
    {1055, 23},       {0x80030021, 23}, {1131, 24},       {0x80030020, 25}, {158, 26},
    {1307, 30},       {148, 32},        {145, 33},        {3, 34},          {1005, 35},
};

// Entries here take precedence after socket operations. 10004 is in both tables with the same
// status, while 10035 is only here, so the plain lookup turns it into Trap.
constexpr Translation kSocketErrors[] = {
    {10022, 16}, {10004, 22}, {10040, 50}, {10038, 52}, {10055, 65}, {10045, 66},
    {10093, 67}, {10050, 68}, {10013, 69}, {10014, 69}, {10035, 69}, {10036, 69},
    {10052, 69}, {10053, 69}, {10054, 69}, {10057, 69}, {10058, 69},
};

btkIOStatus find(std::span<const Translation> table, uint32_t error, btkIOStatus otherwise) {
  for (const Translation& entry : table) {
    if (entry.error == error) return btkIOStatus{entry.status};
  }
  return otherwise;
}

}  // namespace

const char* btk_io_status_text(btkIOStatus status) {
  // A negative status becomes a huge number, -1 for example 4294967295, so a single comparison
  // rejects both ends.
  const auto number = static_cast<uint32_t>(status);
  const char* text = number < std::size(kTexts) ? kTexts[number] : nullptr;
  // The entries 41 and 42 are in range but null, so they need the fallback as well.
  return text ? text : "UNDEFINED STATUS";
}

btkIOStatus btk_io_status_from_last_error() {
  // Error 0 isn't in the table, so a call without a preceding failure gives Trap, not Success.
  return find(kSystemErrors, win::GetLastError(), btkIOStatus::Trap);
}

btkIOStatus btk_io_status_from_socket_error() {
  // The fallback is computed before the socket table is searched, even if that has a match. Error
  // 5, for example, is only in the system table and gives 8.
  return find(kSocketErrors, win::GetLastError(), btk_io_status_from_last_error());
}

btkIOStatus btk_io_status_from_last_error_ex() {
  // These three aren't in kSystemErrors and would become Trap. Other socket errors, such as 10035,
  // still do.
  switch (win::GetLastError()) {
    case 11:
      return btkIOStatus::NoThread;
    case 10038:
      return btkIOStatus::NoSocket;
    case 10040:
      return btkIOStatus::TooLarge;
    default:
      return btk_io_status_from_last_error();
  }
}
