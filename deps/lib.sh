# Shared by deps/setup, the recipes and CMake (through deps/prefix).
#
# A recipe is a folder deps/NAME with a script `recipe` that defines `build PREFIX OUT`. It runs in
# an empty folder of its own and fills OUT, which then becomes PREFIX. That lies in the user's cache
# under a name made of the recipe's own content: a second checkout finds it ready, a changed recipe
# builds anew.

deps_dir=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)
cache=${XDG_CACHE_HOME:-$HOME/.cache}/kestrom

say() { printf 'setup: %s\n' "$*" >&2; }
fail() { say "$*"; exit 1; }

recipe_prefix() { # NAME
    local sum
    sum=$(cd "$deps_dir/$1" && find -L . -type f ! -name '*.swp' -print0 | LC_ALL=C sort -z |
        xargs -0 sha256sum | sha256sum | cut -c1-12)
    echo "$cache/$1-$sum"
}

as_root() { if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi; }

install_packages() { # NAME...
    local missing=() name
    for name in "$@"; do
        dpkg-query -W -f='${db:Status-Status}' "$name" 2>/dev/null | grep -qx installed ||
            missing+=("$name")
    done
    [ ${#missing[@]} = 0 ] && return
    say "installing ${#missing[@]} packages: ${missing[*]}"
    as_root apt-get update -qq >/dev/null
    as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
        "${missing[@]}" >/dev/null
}

# Puts the tarball of a Debian source package into the current folder and checks it. The mirror is
# the machine's own; KESTROM_SOURCES names a folder to take the file from when no mirror has it.
fetch_source() { # RELEASE PACKAGE VERSION TARBALL SHA256
    local release=$1 package=$2 version=$3 tarball=$4 sum=$5
    given_source "$tarball" || download_source "$release" "$package=$version"
    check_source "$tarball" "$sum"
}

# The same for a tarball that Debian keeps inside its own part of a package. Takes the newest
# version, as each security update removes the one before.
fetch_inner_source() { # RELEASE PACKAGE TARBALL SHA256
    local release=$1 package=$2 tarball=$3 sum=$4
    given_source "$tarball" || {
        download_source "$release" "$package" --diff-only
        tar xf "$package"_*.debian.tar.xz --strip-components=1 "tarballs/$tarball" || true
    }
    check_source "$tarball" "$sum"
}

given_source() { # TARBALL
    [ -n "${KESTROM_SOURCES:-}" ] && [ -f "$KESTROM_SOURCES/$1" ] && cp "$KESTROM_SOURCES/$1" .
}

download_source() { # RELEASE PACKAGE [OPTION...]
    local release=$1 package=$2 root=$PWD/apt
    shift 2
    mkdir -p "$root/lists/partial" "$root/cache/archives/partial"
    local mirrors
    mirrors=$(apt-get indextargets --format '$(REPO_URI) $(RELEASE)' | sort -u)
    local keys=/usr/share/keyrings/debian-archive-keyring.gpg
    { awk '$2 !~ /-/ {print $1; exit}' <<<"$mirrors" |
        sed "s|.*|deb-src [signed-by=$keys] & $release main|"
      awk '$2 ~ /-security/ {print $1; exit}' <<<"$mirrors" |
        sed "s|.*|deb-src [signed-by=$keys] & $release-security main|"
    } >"$root/sources.list"
    local options=(-qq -o "Dir::Etc::SourceList=$root/sources.list"
        -o Dir::Etc::SourceParts=/dev/null -o "Dir::State::Lists=$root/lists"
        -o "Dir::Cache=$root/cache" -o APT::Sandbox::User=root)
    apt-get "${options[@]}" update >/dev/null 2>&1 &&
        apt-get "${options[@]}" --download-only "$@" source "$package" >/dev/null 2>&1 ||
        true
}

check_source() { # TARBALL SHA256
    [ -f "$1" ] || fail "no mirror has $1: put it into a folder and name that in KESTROM_SOURCES"
    echo "$2  $1" | sha256sum -c --quiet - || fail "$1 is not the expected file"
}

build_recipe() { # NAME
    local name=$1 prefix
    prefix=$(recipe_prefix "$name")
    [ -d "$prefix" ] && return
    mkdir -p "$cache"
    (
        flock 9
        [ -d "$prefix" ] && exit 0
        say "building $name (log: $prefix.log)"
        work=$(mktemp -d)
        trap 'rm -rf "$work"' EXIT
        recipe=$deps_dir/$name
        . "$recipe/recipe"
        # Renamed last, so that a broken build is never taken for a finished one.
        # It stands alone, as the shell passes over errors inside a condition.
        set +e
        (set -e; mkdir "$work/build"; cd "$work/build"; build "$prefix" "$work/out") \
            >"$prefix.log" 2>&1 </dev/null
        status=$?
        set -e
        [ $status = 0 ] && mv "$work/out" "$prefix.new" && mv "$prefix.new" "$prefix" || {
            tail -n 20 "$prefix.log" >&2
            fail "$name did not build"
        }
    ) 9>"$cache/$name.lock"
}
