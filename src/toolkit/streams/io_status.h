// Reasons why an operation on a stream, pipe or socket failed, with the same numbers on all
// systems.
//
// btk_io_status_text describes each number. Only those that programs compare with have a name here.
#pragma once

#include <cstdint>

enum class btkIOStatus : int32_t {
  Success = 1,
  End = 3,
  Trap = 4,  // the reason is unknown
  NoThread = 38,
  TooLarge = 50,
  NoSocket = 52,
  NoBuffers = 65,
};

const char* btk_io_status_text(btkIOStatus status);

// Turn the last error of the calling thread into a status. btk_io_status_from_socket_error is for
// use after socket operations. btk_io_status_from_last_error is for all other operations; the
// function with "_ex" does the same, but also knows some socket errors.
btkIOStatus btk_io_status_from_last_error();
btkIOStatus btk_io_status_from_socket_error();
btkIOStatus btk_io_status_from_last_error_ex();
