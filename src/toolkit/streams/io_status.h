// Why an operation on a stream, a pipe or a socket failed: one numbering for all systems.
//
// btk_io_status_text says what each number means. Those that programs ask for have a name.
#pragma once

#include <cstdint>

enum class btkIOStatus : int32_t {
  Success = 1,
  End = 3,
  Trap = 4,  // no reason is known
  NoThread = 38,
  TooLarge = 50,
  NoSocket = 52,
  NoBuffers = 65,
};

const char* btk_io_status_text(btkIOStatus status);

// Of this thread's last error. The second one knows the errors of sockets, the third one some of them.
btkIOStatus btk_io_status_from_last_error();
btkIOStatus btk_io_status_from_socket_error();
btkIOStatus btk_io_status_from_last_error_ex();
