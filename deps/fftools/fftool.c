/* The ffmpeg tool's own sources as one unit that runs inside a process. The patches change what a
 * run does; here stands what surrounds it. */
#include "config.h"

/* Inputs are read on the running thread, and there is no terminal to ask. */
#undef HAVE_THREADS
#define HAVE_THREADS 0
#undef HAVE_TERMIOS_H
#define HAVE_TERMIOS_H 0
#undef CONFIG_AVDEVICE
#define CONFIG_AVDEVICE 0
#undef CONFIG_VIDEOTOOLBOX
#define CONFIG_VIDEOTOOLBOX 1

#include "libavutil/ffversion.h"
#undef FFMPEG_VERSION
#define FFMPEG_VERSION "4.3.1" /* what readers of the log know */

#include <signal.h>
#include <stdlib.h>
#include <sys/stat.h>
#include "libavutil/avassert.h"
#include "libavutil/avstring.h"
#include "libavutil/display.h"
#include "libavutil/timestamp.h"
#include "ffmpeg.h"
#include "fftool.h"

/* Signals, the network and the end of the process are the host's. */
#define signal(number, handler)
#define avformat_network_deinit()
#define abort() exit_program(1)

/* The log is the host's too: what a run changes is put back after it. */
static int log_level_changed, log_level_before;
static void (*log_callback_before)(void *, int, const char *, va_list);
extern void (*av_log_callback)(void *, int, const char *, va_list); /* libavutil's current one */

static void set_log_callback(void (*callback)(void *, int, const char *, va_list))
{
    if (!log_callback_before)
        log_callback_before = av_log_callback;
    av_log_set_callback(callback);
}

static void set_log_level(int level)
{
    if (!log_level_changed)
        log_level_before = av_log_get_level();
    log_level_changed = 1;
    av_log_set_level(level);
}

#define av_log_set_callback set_log_callback
#define av_log_set_level set_log_level

#include "additions.c"
#include "cmdutils.c"

/* Other threads would feel these at once, and -timelimit kills the process. */
static int refuse_option(void *context, const char *option, const char *argument)
{
    av_log(NULL, AV_LOG_ERROR, "Option '%s' changes the whole process.\n", option);
    return AVERROR(EPERM);
}

#define opt_cpuflags refuse_option
#define opt_max_alloc refuse_option
#define opt_report refuse_option
#define opt_timelimit refuse_option

/* Named on the command line, never there: decoding goes on in software. */
char *videotoolbox_pixfmt;

int videotoolbox_init(AVCodecContext *decoder)
{
    return AVERROR(ENOSYS);
}

#include "ffmpeg_hw.c"
#include "ffmpeg_filter.c"
#include "ffmpeg_opt.c"
#define main static __attribute__((unused)) program_main
#include "ffmpeg.c"
#undef main

static const char *stage = "parse_options";

static void stop(int code)
{
    av_log(NULL, AV_LOG_FATAL, "ffmpeg program exit with %d\n", code);
    if (code)
        report_cmd_event(AV_LOG_FATAL, stage, "%s", av_err2str(AVERROR_EXIT));
    stopping = 1;
    leave_command();
}

static void convert(void)
{
    BenchmarkTimeStamps start, end;
    int ret;

    for (int i = 0; i < nb_output_files; i++)
        if (strcmp(output_files[i]->ctx->oformat->name, "rtp"))
            want_sdp = 0;

    stage = "transcode";
    current_time = start = get_benchmark_time_stamps();
    ret = transcode();
    if (ret < 0) {
        report_cmd_event(AV_LOG_FATAL, stage, "%s", av_err2str(ret));
        return;
    }
    end = get_benchmark_time_stamps();
    if (do_benchmark)
        av_log(NULL, AV_LOG_INFO, "bench: utime=%0.3fs stime=%0.3fs rtime=%0.3fs\n",
               (end.user_usec - start.user_usec) / 1e6, (end.sys_usec - start.sys_usec) / 1e6,
               (end.real_usec - start.real_usec) / 1e6);
    av_log(NULL, AV_LOG_DEBUG, "%"PRIu64" frames successfully decoded, %"PRIu64" decoding errors\n",
           decode_error_stat[0], decode_error_stat[1]);
}

void fftool_run(int argc, char **argv)
{
    int ret;

    register_exit(stop);
    setvbuf(stderr, NULL, _IONBF, 0);
    av_log_set_flags(AV_LOG_SKIP_REPEATED);
    if (argc > 1 && !strcmp(argv[1], "-d")) {
        argc--;
        argv++;
    }
    show_banner(argc, argv, options);

    ret = ffmpeg_parse_options(argc, argv);
    if (ret < 0) {
        report_cmd_event(AV_LOG_FATAL, stage, "%s", av_err2str(ret));
    } else if (nb_output_files) {
        convert();
    } else if (nb_input_files) {
        av_log(NULL, AV_LOG_FATAL, "At least one output file must be specified\n");
        report_cmd_event(AV_LOG_FATAL, stage, "no output files");
    } else {
        show_usage();
        av_log(NULL, AV_LOG_WARNING, "Use -h to get full help or, even better, run 'man %s'\n",
               program_name);
        report_cmd_event(AV_LOG_FATAL, stage, "no input/output files");
    }
}

void fftool_clean_up(void)
{
    ffmpeg_cleanup(0);
    hw_device_free_all();
    avio_closep(&progress_avio);
    av_freep(&sdp_filename);
    av_freep(&videotoolbox_pixfmt);

    av_log_set_flags(AV_LOG_SKIP_REPEATED);
    if (log_level_changed)
        av_log_set_level(log_level_before);
    if (log_callback_before)
        av_log_set_callback(log_callback_before);
}
