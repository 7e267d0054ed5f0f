// Part of every program but the tests: its memory comes from jemalloc, in large pages. Small ones, each fetched from
// the system when it is first touched, would cost half of the time from a file to a picture. What is freed waits some
// seconds for its next use, then goes back.
extern "C" const char* malloc_conf;
const char* malloc_conf = "thp:always,background_thread:true,dirty_decay_ms:3000";
