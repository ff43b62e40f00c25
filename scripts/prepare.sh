# Sourced by ./run and ./test: what has to stand before a build.

# Installs the packages of the given kinds (see packages.txt) that are missing.
install_packages() {
    local kinds wanted missing as_root=
    kinds=$(IFS='|'; echo "$*")
    wanted=$(awk -v kinds="^($kinds)$" '$1 ~ kinds {print $2}' packages.txt)
    missing=$(comm -23 <(sort -u <<<"$wanted") \
        <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | awk '$1 == "installed" {print $2}' | sort -u))
    [ -n "$missing" ] || return 0

    echo "Installing Debian packages:" $missing >&2
    if [ "$(id -u)" != 0 ]; then as_root=sudo; fi
    $as_root apt-get update -q >&2
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-install-recommends $missing >&2
}

# configure FOLDER [CMAKE-OPTIONS...]   makes build/FOLDER ready for ninja
configure() {
    local folder=build/$1
    shift
    # Lets clones in different places share what ccache has compiled.
    export CCACHE_BASEDIR=$PWD CCACHE_NOHASHDIR=1
    cmake -S . -B "$folder" -G Ninja "$@" --log-level=WARNING >&2
}
