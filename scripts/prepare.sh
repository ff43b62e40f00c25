# Sourced by ./run and ./test: what has to stand before a build.

# Runs apt-get as root, and waits while another program installs packages, as on a machine that has just started.
# "update" doesn't know how to wait: it has to be called again.
apt_get() {
    local as_root= try answer
    if [ "$(id -u)" != 0 ]; then as_root=sudo; fi
    for try in {1..200}; do
        if answer=$($as_root env DEBIAN_FRONTEND=noninteractive LC_ALL=C \
            apt-get -q -o DPkg::Lock::Timeout=600 "$@" 2>&1 | tee -a /dev/stderr); then return 0; fi
        grep -q 'Could not get lock' <<<"$answer" || return 1
        sleep 3
    done
    return 1
}

# Installs the packages of the given kinds (see packages.txt) that are missing.
install_packages() {
    local kinds wanted missing
    kinds=$(IFS='|'; echo "$*")
    wanted=$(awk -v kinds="^($kinds)$" '$1 ~ kinds {print $2}' packages.txt)
    missing=$(comm -23 <(sort -u <<<"$wanted") \
        <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | awk '$1 == "installed" {print $2}' | sort -u))
    [ -n "$missing" ] || return 0

    echo "Installing Debian packages:" $missing >&2
    apt_get update
    apt_get install -y --no-install-recommends $missing
}

# configure FOLDER [CMAKE-OPTIONS...]   makes build/FOLDER ready for ninja
configure() {
    local folder=build/$1
    shift
    # Lets clones in different places share what ccache has compiled.
    export CCACHE_BASEDIR=$PWD CCACHE_NOHASHDIR=1
    cmake -S . -B "$folder" -G Ninja "$@" --log-level=WARNING >&2
}
