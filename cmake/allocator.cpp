// Part of every program but the tests: its memory comes from jemalloc, in large pages. Small ones, each fetched from
// the system when it is first touched, would cost half of the time from a file to a picture. What is freed, however
// large, waits half a minute for its next use, also in pieces: a picture needs the same memory as the one before.
extern "C" const char* malloc_conf;
const char* malloc_conf = "thp:always,background_thread:true,dirty_decay_ms:30000,lg_extent_max_active_fit:63,"
                          "oversize_threshold:0";
