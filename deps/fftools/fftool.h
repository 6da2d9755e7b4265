#pragma once
#include <stdint.h>

// The ffmpeg tool as a function, and what it says to the engine meanwhile. Its sources keep
// everything in globals: one run at a time in the whole process.
#ifdef __cplusplus
extern "C" {
#endif

// Runs one command line, which ends with a null like any program's. Returns when the work is done
// or has failed; where the program would have exited, leave_command() is called instead.
void fftool_run(int argc, char** argv);

// Frees whatever the run has left, however it ended.
void fftool_clean_up(void);

// For the engine to define. All are called on the thread that runs the command.
int veNeedAbort(void);  // Not 0: finish the files and stop.
void report_cmd_event(int level, const char* stage, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
void report_cmd_progress(int64_t microseconds);
// A stream's decoder gave a frame, or refused a packet.
void report_cmd_decoding(const void* stream, int refused);
// A packet is about to be decoded, or copied. Answers what to do with it. Where the decoder is to
// begin anew, it gives what it still has, and the packet is shown again.
enum { CMD_PACKET_GOES_ON, CMD_PACKET_BEGINS_ANEW, CMD_PACKET_LEFT_OUT };
int take_cmd_packet(const void* stream, const struct AVStream* source, struct AVPacket* packet,
                    int decoded);
int is_cmd_job(void);     // Not 0: the engine's own command line. Others get the plain tool.
// A job's picture that is shown for longer, in microseconds, stands: a cut doesn't lose it.
int64_t get_cmd_long_picture(void);
void leave_command(void) __attribute__((noreturn));  // Throws to the caller of fftool_run().

#ifdef __cplusplus
}
#endif
