// Inside the library: switches text conversion to the system's encoding, for a
// session without Unicode.
#pragma once

// Makes all conversions between 8-bit and 16-bit text use the system's encoding for the 8-bit text:
// each function btk_cur_... then calls the function btk_nat_... of the same name. If a btk_nat_
// function is replaced later, its replacement is called. If other code has replaced btk_cur_
// functions, these replacements are removed.
void btkUseNativeText();
